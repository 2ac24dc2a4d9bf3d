// What the words before an order do there, once the amounts are taken away.

/** What follows a Korean noun. */
export const particle = '(?:을|를|은|는|이|가|도|만|으로|로|에|씩|쯤|정도|까지)?';

/** Words that stand between an order word and what it is about. */
export const fillers = '주식|시장가로|다|전부|전량|좀|그냥|이제';

/** Words that name no stock. */
const plain = [
  fillers,
  '지금|당장|바로|빨리|빨랑|얼른|후딱|오늘|내일|어제|아까|방금|먼저|일단|이번|지난|[한두세네몇]|주|동안|뒤|후|전|때|(?:쌀|이럴|좋을|이)때',
  '그럼|그래|그리고|근데|그런데|그러니|아니|그러면|아니면|괜찮으면|가능하면|자|더|또|많이|조금|너무|엄청|완전|진짜|정말|하나|한번|천천히|잘|꼭|대신|혹시|안|못',
  '[나저너]|내|제|우리|네|넵|예|응|어|음|아|오|와|헐|안녕|오케이|오키|제발|부탁|고마워|고맙습니다|감사|감사합니다|[ㄱ-ㅎㅏ-ㅣ]+',
  '[이그저요여거][거것걸기]|[이그저얘쟤]|거|것|중|종목|회사|주가|현재가|시장가|가격|값|시세|차트|장|화면|뉴스|소식|실적|돈|현금|계좌|모의|추가|분할',
  '산|든|가진|남은|있는|보는|보이는|뜬|같은|가지고|갖고|들고|보유|보유한|보유분',
  'ok|okay|oh|hey|hi|yes|yeah|yep|no|pls|plz|please|wow|lol|etf',
].join('|');
const plainWord = new RegExp(`^(?:(?:${plain})(?:에?서|야|요)?)?${particle}${particle}$`, 'i');
const count = /^\d+(?![A-Za-z\d])/;

/** How verbs end: "보니까", "싸다". Names end like others of them: "디즈니", "삼성전자", "혼다". */
const verb = new RegExp(
  [
    '(?:네|구나|요|죠|줘|봐|거든|니까|으니|[하보]니|길래|지만|잖아|[는은인운한던싼큰된]데|게|해|[르리지]기|[서려러겨]워)$',
    '야$|[아어여해라싸에]서$|[보하팔사렇좋말믿]고$|[가하보]자$',
    '[는좋싸찮많낮높같쉽렵간온른린진난한된]다$',
  ].join('|'),
);

/** In single letters: "떨어졌네", "올랐으니까"; "좋아" and "지훈아", but not "노키아". */
const verbLetters = /\u11bb|[\u11a8-\u11c2]\u110b[\u1161\u1165]$/;

/** What the ticket has no place for: "넘으면", "200달러 이하로", "100달러어치", "절반만", "10%", "50센트에". */
const tooMuch = new RegExp(
  [
    '면$|때(?:에|까지)?$|기다렸다가?$',
    `(?:^(?:이하|이상|미만|초과|밑|아래|절반|반|만큼|치)|어치|\\d(?:%|퍼센트|프로|센트))${particle}(?:서)?$`,
  ].join('|'),
);

type WordKind = 'plain' | 'verb' | 'too much' | 'name';

function kindOf(word: string): WordKind {
  if (plainWord.test(word)) return 'plain';
  if (tooMuch.test(word)) return 'too much';
  if (count.test(word)) return 'plain';
  return verb.test(word) || verbLetters.test(word.normalize('NFD')) ? 'verb' : 'name';
}

/** The kinds of the words that a text without amounts ends with, from its last sentence. */
export const wordKinds = (text: string): readonly WordKind[] =>
  (text.split(/[.!?…\n]/).at(-1) ?? '')
    .replaceAll(/\s+때/g, '때')
    .split(/[\s,~·()'"“”‘’]+/)
    .filter((word) => word !== '')
    .map(kindOf);

/** Whether the order that follows depends on something, or asks for a sum: "더 떨어지면", but not "떨어지면 좋겠네". */
export const asksTooMuch = (kinds: readonly WordKind[]): boolean =>
  kinds.slice(kinds.lastIndexOf('verb') + 1).includes('too much');
