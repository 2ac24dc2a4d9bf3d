/** HTML's named characters of the standard's first edition, the signs of the keyboard and a few arrows. */
const names = `
Tab:9 NewLine:a excl:x quot:y num:z dollar:10 percnt:11 amp:12 apos:13 lpar:14 rpar:15 ast:16 plus:17 comma:18
period:1a sol:1b colon:1m semi:1n lt:1o equals:1p gt:1q quest:1r commat:1s lbrack:2j lsqb:2j bsol:2k rbrack:2l
rsqb:2l Hat:2m lowbar:2n grave:2o lbrace:3f lcub:3f verbar:3g vert:3g rbrace:3h rcub:3h nbsp:4g iexcl:4h cent:4i
pound:4j curren:4k yen:4l brvbar:4m sect:4n uml:4o copy:4p ordf:4q laquo:4r not:4s shy:4t reg:4u macr:4v deg:4w
plusmn:4x sup2:4y sup3:4z acute:50 micro:51 para:52 middot:53 cedil:54 sup1:55 ordm:56 raquo:57 frac14:58
frac12:59 half:59 frac34:5a iquest:5b Agrave:5c Aacute:5d Acirc:5e Atilde:5f Auml:5g Aring:5h AElig:5i Ccedil:5j
Egrave:5k Eacute:5l Ecirc:5m Euml:5n Igrave:5o Iacute:5p Icirc:5q Iuml:5r ETH:5s Ntilde:5t Ograve:5u Oacute:5v
Ocirc:5w Otilde:5x Ouml:5y times:5z Oslash:60 Ugrave:61 Uacute:62 Ucirc:63 Uuml:64 Yacute:65 THORN:66 szlig:67
agrave:68 aacute:69 acirc:6a atilde:6b auml:6c aring:6d aelig:6e ccedil:6f egrave:6g eacute:6h ecirc:6i euml:6j
igrave:6k iacute:6l icirc:6m iuml:6n eth:6o ntilde:6p ograve:6q oacute:6r ocirc:6s otilde:6t ouml:6u divide:6v
oslash:6w ugrave:6x uacute:6y ucirc:6z uuml:70 yacute:71 thorn:72 yuml:73 OElig:9e oelig:9f Scaron:9s scaron:9t
Yuml:ag fnof:b6 circ:jq tilde:kc Alpha:pd Beta:pe Gamma:pf Delta:pg Epsilon:ph Zeta:pi Eta:pj Theta:pk Iota:pl
Kappa:pm Lambda:pn Mu:po Nu:pp Xi:pq Omicron:pr Pi:ps Rho:pt Sigma:pv Tau:pw Upsilon:px Phi:py Chi:pz Psi:q0
Omega:q1 alpha:q9 beta:qa gamma:qb delta:qc epsilon:qd zeta:qe eta:qf theta:qg iota:qh kappa:qi lambda:qj mu:qk
nu:ql xi:qm omicron:qn pi:qo rho:qp sigmaf:qq sigma:qr tau:qs upsilon:qt phi:qu chi:qv psi:qw omega:qx
thetasym:r5 upsih:r6 piv:ra ensp:6bm emsp:6bn thinsp:6bt zwnj:6bw zwj:6bx lrm:6by rlm:6bz dash:6c0 hyphen:6c0
ndash:6c3 mdash:6c4 lsquo:6c8 rsquo:6c9 sbquo:6ca ldquo:6cc rdquo:6cd bdquo:6ce dagger:6cg Dagger:6ch bull:6ci
hellip:6cm permil:6cw prime:6cy Prime:6cz lsaquo:6d5 rsaquo:6d6 oline:6da frasl:6dg euro:6gc image:6j5
copysr:6jb weierp:6jc real:6jg trade:6jm alefsym:6k5 frac13:6kz frac23:6l0 larr:6mo uarr:6mp rarr:6mq darr:6mr
harr:6ms nwarr:6mu nearr:6mv searr:6mw swarr:6mx crarr:6np lArr:6og uArr:6oh rArr:6oi dArr:6oj hArr:6ok
forall:6ps part:6pu exist:6pv empty:6px nabla:6pz isin:6q0 notin:6q1 ni:6q3 prod:6q7 sum:6q9 minus:6qa
lowast:6qf radic:6qi prop:6ql infin:6qm ang:6qo and:6qv or:6qw cap:6qx cup:6qy int:6qz there4:6r8 sim:6rg
cong:6rp asymp:6rs ne:6sg equiv:6sh le:6sk ge:6sl sub:6te sup:6tf nsub:6tg sube:6ti supe:6tj oplus:6tx
otimes:6tz perp:6ud sdot:6v9 lceil:6x4 rceil:6x5 lfloor:6x6 rfloor:6x7 lang:6y1 rang:6y2 loz:7gq starf:7id
star:7ie phone:7im female:7k0 male:7k2 spades:7kw clubs:7kz hearts:7l1 diams:7l2 check:7pv cross:7pz
`;

let characters: ReadonlyMap<string, number> | undefined;

/** Code points by name, read on first use. */
export const namedCharacters = (): ReadonlyMap<string, number> =>
  (characters ??= new Map(
    Array.from(names.matchAll(/(\w+):(\w+)/g), ([, name = '', code = '']) => [
      name,
      Number.parseInt(code, 36),
    ]),
  ));
