import { setDuet } from '../composing/role-nodes';
import { swapMotifs } from '../composing/motifs';
import {
  labNumber,
  labSwitch,
  type ChoiceSetting,
  type NumberSetting,
  type Setting,
} from '../drawers/setting-kinds';
import type { Band } from '../playing/band';
import { resetConductor } from '../playing/conductor';
import { applyContextTone, readContext } from '../playing/listening-context';
import { renderNotes } from '../playing/notes-ahead';
import { labStore, type LabFlags } from '../song/device-choices';
import { pushUndo } from '../song/song-undo';

type LabFlag = {
  [Key in keyof LabFlags]: LabFlags[Key] extends boolean ? Key : never;
}[keyof LabFlags];

export interface LabFeature {
  readonly id: LabFlag;
  readonly setting: Setting<boolean>;
  /** From when on it is heard, or where it shows. */
  readonly tags: readonly string[];
  /** What it does, at length. Words between `<b>` and `</b>` stand out. */
  readonly more: string;
}

interface FeatureWords {
  readonly label: string;
  readonly tags: readonly string[];
  readonly help: string;
  readonly more: string;
}

/** `follow` is what the band does at once when the switch was pressed. */
function feature(
  id: LabFlag,
  { label, tags, help, more }: FeatureWords,
  follow?: (band: Band, on: boolean) => void,
): LabFeature {
  const plain = labSwitch(id, label, help);
  const write = (band: Band, on: boolean) => {
    plain.write(band, on);
    follow?.(band, on);
  };
  return { id, setting: { ...plain, write }, tags, more };
}

function followDuet(band: Band, on: boolean): void {
  const song = band.song.get();
  const next = setDuet(song, on, band.draws, labStore.get());
  if (next.nodes.length !== song.nodes.length) pushUndo(band);
  band.song.set(next);
  renderNotes(band);
}

function followDay(band: Band, on: boolean): void {
  if (on) readContext(band);
  else applyContextTone(band);
}

/** What is still being tried out, in groups. */
export const labFeatures: readonly {
  readonly title: string;
  readonly features: readonly LabFeature[];
}[] = [
  {
    title: '실험 중',
    features: [
      feature('ctrl', {
        label: '모듈레이터',
        tags: ['효과 서랍', '새 곡'],
        help: 'LFO 와 랜덤이 노드 음량이나 필터 높이를 자동으로 움직인다',
        more: '효과 서랍에 <b>LFO</b>(천천히 오르내림, 위에 둘수록 빠르게)와 <b>랜덤</b>(켜진 칸마다 새 값)이 생긴다. 오른쪽 사각을 끌어 노드에 놓으면 음량, 필터에 놓으면 높이, 리버브에 놓으면 밝기를 움직인다. 선 위에서 휠을 돌리면 깊이. 새 곡은 검증된 연결 한두 개를 놓는다.',
      }),
      feature('path', {
        label: '연주 기록',
        tags: ['재생 중'],
        help: '연주한 음을 악보처럼 적어 두고, 지난 4마디를 다시 듣거나 거기서 다시 시작한다',
        more: '재생하는 동안 실제로 연주한 음(악기, 음, 세기, 효과)을 적고 4마디마다 그때의 곡 설정을 적는다. 소리가 아니라 악보라 가볍다. 아래 목록에서 4마디를 골라 다시 듣거나, 이어서 듣거나, 그 자리로 돌아가거나, 클립으로 남긴다.',
      }),
      feature(
        'duet',
        {
          label: '둘째 가락',
          tags: ['노래 곡', '바로'],
          help: '가락 악기가 하나 더 — 악절을 주고받거나, 뒤에서 긴 음으로 받친다',
          more: '노래 곡(재즈 무드 넷)에 가락 노드가 하나 더 선다. 악기는 무드의 가락 악기 가운데 첫째가 아닌 것. <b>주고받기</b>는 같은 가락을 악절로 나눠 부른다 — B 는 둘째, 나머지는 첫째, 바퀴마다 서로 바꾼다. <b>대선율</b>은 가락 아래에서 코드의 3음, 7음을 잇는 긴 음 줄. <b>무드대로</b>면 Manouche 는 주고받기, Brush Ballad 는 대선율. 둘째 가락 노드를 음소거하면 첫째가 다시 다 부른다.',
        },
        followDuet,
      ),
      feature('links', {
        label: '연결 종류 더 보기',
        tags: ['연결 기호'],
        help: '연결선에 화음, 대답, 덕킹이 추가된다',
        more: '연결선 가운데 기호를 누를 때 공명, 반향, 변이 다음에 <b>화음</b>(한 음 위 코드 음), <b>대답</b>(반 마디 뒤 따라 침), <b>덕킹</b>(한 박 동안 작아짐)이 이어 나온다. 기호 위에서 휠을 돌리면 작동 확률.',
      }),
      feature('expr', {
        label: '연주 표정',
        tags: ['노드 메모', '새 곡'],
        help: '셈여림, 스타카토, 크레셴도, 늘임표 같은 표정을 노드에 단다',
        more: '노드 메모에 표정 줄이 생긴다. <b>셈여림</b>(pp~ff), <b>치는 법</b>(스타카토, 테누토, 악센트), <b>점점</b>(크레셴도, 디크레셴도), <b>늘임표</b>, <b>꾸밈음</b>, <b>울림</b>. 리듬 서랍에 4마디 끝 속도 변화와 마지막 박 쉬기가 나온다.',
      }),
      feature('trip', {
        label: '셋잇단음표',
        tags: ['노드 메모', '새 곡'],
        help: '한 박을 셋으로 나눈 박자를 쓴다',
        more: '노드 메모의 박자 줄에 4분, 8분, 16분 셋잇단이 생긴다. 새 곡은 노드 몇 개를 같은 크기의 셋잇단으로 바꾼다.',
      }),
      feature('wide', {
        label: '넓은 음역',
        tags: ['바로'],
        help: '노드마다 옥타브를 올리고 내린다',
        more: '노드 메모에 옥타브 칸(-2~+2)이 생긴다. 곡 형식을 쓰면 A′ 에서 한 음 악기가 한 옥타브 위로 올라가 곡이 열린다.',
      }),
      feature('micro', {
        label: '마이크로 샘플러',
        tags: ['바로'],
        help: '아주 짧은 소리 알갱이를 박마다 친다',
        more: '노드와 따로 도는 소리 하나. 15~65ms 알갱이를 고른 박자마다 친다. 반은 글리치 조각, 반은 방금 울린 노드의 소리에서 잘라 온다. 확률, 바뀜, 변주, 박자 바뀜, 음량을 손잡이로 고른다.',
      }),
      feature('skip', {
        label: '튀는 CD',
        tags: ['바로'],
        help: '8분마다 확률로 CD 가 튀듯 방금 울린 소리를 되풀이한다',
        more: '노드와 따로 도는 소리 하나. 8분 박마다 확률로 방금 울린 노드의 소리에서 짧은 토막을 잘라 여러 번 되풀이한다. 아래 밀대가 확률.',
      }),
      feature('scratch', {
        label: '스크래치',
        tags: ['재생 중', '바로'],
        help: '판 위 원반을 잡고 돌리면 지금 나는 소리를 턴테이블처럼 긁는다',
        more: '판 오른쪽 아래에 원반이 생긴다. 잡으면 돌던 판을 손으로 누른 듯 소리가 멈칫하고, 시계 방향으로 돌리면 앞으로, 반대로 돌리면 뒤로 긁는다. 최근 6초 안에서만 오간다. 놓으면 제 속도로 돌아오며 지금 연주로 넘어간다. 곡은 그동안에도 계속 흐른다.',
      }),
      feature('loopPlay', {
        label: '구간 반복 재생',
        tags: ['샘플', '바로'],
        help: '샘플 조각을 처음부터 치지 않고 짧은 구간을 반복해 돌린다',
        more: '샘플 노드가 칸마다 조각을 처음부터 치는 대신, 조각 안의 짧은 구간을 칸 길이만큼 반복해 돌린다. 읽는 자리는 칸마다 조금씩 옮겨 간다.',
      }),
    ],
  },
  {
    title: 'Vesk와 함께',
    features: [
      feature('adapt', {
        label: '글쓰기에 맞추기',
        tags: ['바로'],
        help: '스크롤에 글을 쓰는 동안 차오르고, 손을 놓으면 조용해진다',
        more: '스크롤에 글을 쓰는 동안 곡이 차오르고 손을 놓으면 조용해진다. 새 곡이 보관한 곡의 분위기와 빠르기 쪽으로 기운다.',
      }),
      feature(
        'context',
        {
          label: '상황에 맞추기',
          tags: ['바로'],
          help: '시간대, 오래 들은 시간, 오늘 일정에 맞춰 곡이 바뀐다',
          more: '곡이 지금 상황을 따라간다. 새벽은 잔잔하고 어둡게, 아침은 밝게, 저녁은 따뜻하게, 밤은 어둡고 느리게. 오래 들으면 차분해지고, 일정이 많으면 집중하는 쪽으로.',
        },
        followDay,
      ),
      feature(
        'conduct',
        {
          label: '서번트 지휘',
          tags: ['자동', '로컬 모델'],
          help: '8마디마다 서번트가 다음 8마디를 정한다',
          more: '8마디마다 서번트가 지금 곡의 상황을 보고 다음 8마디의 편성, 고조, 드럼을 정한다. 구간별 편성보다 앞선다.',
        },
        resetConductor,
      ),
    ],
  },
  {
    title: '들어 보고 결정',
    features: [
      feature(
        'motif',
        {
          label: '리듬 모티프',
          tags: ['바로'],
          help: '곡마다 리듬 패턴 두세 개를 만들고 노드들이 그 변형을 나눠 쓴다',
          more: '노드마다 제각각인 리듬 대신, 곡마다 리듬 패턴 두세 개를 만들어 노드 절반쯤이 그 변형을 나눠 쓴다. 곡에 리듬의 얼굴이 생긴다.',
        },
        ({ song, draws }, motif) => song.set((now) => swapMotifs({ ...now, motif }, draws)),
      ),
      feature('depth', {
        label: '앞뒤 거리감',
        tags: ['바로'],
        help: '노드를 앞, 가운데, 뒤에 두어 거리감을 준다',
        more: '뒤로 갈수록 높은 소리를 깎고 좌우 폭을 좁히고 리버브를 더 건다. 노드 메모에 층 줄이 생긴다.',
      }),
      feature('arp', {
        label: '아르페지오',
        tags: ['바로'],
        help: '칩튠 리드가 코드 음을 빠르게 돌려 친다',
        more: '네모파, 삼각파 리드가 한 음 대신 그 마디 코드 음 셋을 빠르게 돌려 친다. 옛 휴대용 게임기 소리.',
      }),
      feature('quirk', {
        label: '깜짝 요소',
        tags: ['새 곡'],
        help: '새 곡마다 가끔 그 곡만의 특이한 소리 하나를 넣는다',
        more: '새 곡을 만들 때 가끔 그 곡에만 특이한 요소 하나를 넣는다. 거꾸로 피아노, 떨어지는 오르골, 빗방울, 다섯 박 같은 것.',
      }),
      feature('dust', {
        label: '글리치 먼지',
        tags: ['Dream', '새 곡'],
        help: 'Dream 곡에 가끔 높고 작은 글리치 소리 하나',
        more: 'Dream 곡 넷에 하나 꼴로 높고 작은 글리치 조각 하나가 들어간다.',
      }),
      feature(
        'pendulum',
        {
          label: 'Dream 왕복 코드',
          tags: ['Dream', '바로'],
          help: 'Dream 곡의 코드가 I 과 IV 만 오간다',
          more: 'Dream 곡의 코드가 I 과 IV 만 오가서 긴장과 해결이 없다. 4마디마다 노드를 처음으로 되돌리지 않아, 길이가 다른 노드들이 몇 분에 한 번 맞물린다.',
        },
        ({ harmony }) => {
          harmony.needsProgression = true;
        },
      ),
    ],
  },
];

/** How the second melody goes with the first. */
export const duetMode: ChoiceSetting<string> = {
  label: '둘째 가락의 방식',
  choices: [
    {
      value: 'mood',
      label: '무드대로',
      help: '무드의 기본 — Manouche 주고받기, Brush Ballad 대선율, 나머지 주고받기',
    },
    { value: 'trade', label: '주고받기', help: '같은 가락을 악절로 나눠 부른다' },
    { value: 'counter', label: '대선율', help: '가락 아래에서 3음, 7음을 잇는 긴 음' },
  ],
  read: ({ lab }) => lab.duetMode,
  write: (band, mode) => {
    labStore.set((lab) => ({ ...lab, duetMode: mode }));
    if (labStore.get().duet) followDuet(band, true);
  },
};

/** On which notes the small sounds may come. */
export const microDivision: ChoiceSetting<number> = {
  label: '마이크로 샘플러의 박자',
  choices: [2, 4, 8, 16, 32].map((value) => ({
    value,
    label: `${value}n`,
    help: `${value}분음표마다`,
  })),
  read: ({ lab }) => lab.mDiv,
  write: (_, mDiv) => labStore.set((lab) => ({ ...lab, mDiv })),
};

export const microNumbers: readonly NumberSetting[] = [
  labNumber('mTrig', '칠 확률'),
  labNumber('mChg', '바꿀 확률'),
  labNumber('mVar', '흔들림'),
  labNumber('mDivChg', '박자 바뀜'),
  labNumber('mVol', '음량'),
];

export const skipNumbers: readonly NumberSetting[] = [labNumber('skipP', '확률')];

/** How many are on. The record on the board shows by itself. */
export const countOn = (lab: LabFlags): number =>
  labFeatures.flatMap(({ features }) => features).filter(({ id }) => id !== 'scratch' && lab[id])
    .length;
