const kind =
  /고마[워웠운우]|고맙|감사|땡큐|ㄱㅅ|thank|thx|ありがと|잘\s*했|최고(?:야|다|예요|에요)|멋져|멋있|귀여|예뻐|이뻐|좋아해|사랑해|대단해|든든해/i;

export const isKindMessage = (message: string): boolean => kind.test(message);

const rude =
  /꺼져(?!\s*[있버서])|꺼지라고|닥쳐|입\s*다물|병신|ㅂㅅ|씨발|시발|ㅅㅂ|ㅆㅂ|개새|좆|쓸모\s*없|짜증나게\s*하|저리\s*가|꼴\s*보기\s*싫|넌\s*필요\s*없/;

/** Harsh words that mostly mean something else: who says them to the servant says nothing more, or names it. */
const rudeToYou = [
  /^\s*(?:시끄러워|쓰레기)[\s.!?~…ㅋㅎ]*$/,
  /(?:^|\s)(?:너는?|넌|네가)\s*쓰레기\s*(?:야|다|같(?!이))/,
  // Not of people who say it of themselves.
  /(?<!(?:^|[\s,])(?:나|나는|난|내가)\s[^.!?\n]*)(?:멍청|한심(?:해|하다|한))/,
];

export const isRudeMessage = (message: string): boolean =>
  rude.test(message) || rudeToYou.some((words) => words.test(message));

const opening =
  /사실\s*(?:나|난|내가)|솔직히|고민|힘들|지치|지쳐|지친|지쳤|외로|무서|불안|걱정돼|걱정이야|속상|우울|서운|비밀|아무한테도|너한테만|털어놓/;

/** Whether the user confides something. */
export const isOpeningUp = (message: string): boolean => opening.test(message);

const achievements =
  '해냈|끝냈|마쳤|완성했|완료했|합격|붙었어|붙었다|통과했|성공했|해결했|이겼|우승|1등|해치웠|드디어\\s*[^\\s불못안][^\\s]*[했냈었]';
const achieved = new RegExp(
  `(?<!불|(?:^|\\s)[못안]\\s*)(?:${achievements})(?![이을은도]?\\s*[못안](?:\\s|했|됐|돼|하|되))`,
);

/** Whether the user tells of something that they achieved. */
export const isAchievement = (message: string): boolean => achieved.test(message);
