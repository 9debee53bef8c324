/**
 * The way from an empty program to a live whose gifts do something. A new step is one entry in the table of steps, and one
 * name in a group.
 */

export type Style = 'game' | 'overlay';

export type StepId =
  'login' | 'style' | 'svc' | 'app' | 'game' | 'gameset' | 'gameov' | 'ovpick' | 'paste' | 'mpick' | 'connect';

/** Where the streamer stands. */
export interface Facts {
  /** A phone has a way of its own, on which nothing is pasted into streaming software. */
  onPhone: boolean;
  isGuest: boolean;
  /** The program is there: this page is its own. */
  hasProgram: boolean;
  style: Style | null;
  /** Steps that were ticked off by hand, also those of the other style. */
  marks: readonly string[];
  /** A channel is known on one of the sites. */
  hasSite: boolean;
  /** Also while a site is being connected. */
  isLive: boolean;
}

interface Step {
  title: string;
  text: string;
  /** Where it is another one on the phone. */
  phoneText?: string;
  /** By what the program sees. */
  isDone?(facts: Facts): boolean;
  /** The streamer can say that it is done. All others move on when something is chosen. */
  isManual?: true;
}

export const START_STEPS: Readonly<Record<StepId, Step>> = {
  login: {
    title: 'ログイン',
    text: 'Google・Discord・メールアドレスのどれかでログインします。作ったものが、あなたのアカウントに保存されます。',
    isDone: ({ isGuest }) => !isGuest,
  },
  style: {
    title: '配信スタイルを選ぶ',
    text: 'どんな配信をしますか？ 選ぶと、そのやり方だけが下に並びます（あとから変えられます）。',
    isDone: ({ style }) => style !== null,
  },
  svc: {
    title: '配信サイトを1つ選ぶ',
    text: 'ふだん配信しているサイトを1つ選んで、あなたのIDを入れます。ほかのサイトはあとから足せます。',
    isDone: ({ hasSite }) => hasSite,
  },
  app: {
    title: 'アプリを入れて起動する',
    text: 'ゲームは Windows用のアプリで動きます。アプリを入れたら「アプリを起動」を押して、このアカウントとつなぎます。',
    isDone: ({ hasProgram }) => hasProgram,
    isManual: true,
  },
  game: {
    title: '遊ぶゲームを選ぶ',
    text: '視聴者のギフトやコメントで、ゲームの中に変化が起きます。遊ぶゲームはどれですか？',
    isManual: true,
  },
  gameset: {
    title: 'ゲームのセットを作る',
    text: 'ギフトごとの動きが入ったセットを作ります。',
    isManual: true,
  },
  gameov: {
    title: 'ギフト一覧とスマートバーを配信画面に入れる（おすすめ）',
    text: 'どのギフトで何が起きるかが、視聴者に見えるようになります。入れなくてもギフトは届きます。',
    isManual: true,
  },
  ovpick: {
    title: '出すものを選んで URL をコピー',
    text: 'ランキング・ギフトの演出・コメントなど、配信画面に出したい物の URL をコピーします。',
    isManual: true,
  },
  paste: {
    title: '配信ソフトに貼る',
    text: 'コピーした URL を、配信ソフトに貼ります（TikTok LIVE Studio は「ソースを追加」→「リンク」、OBS は「ブラウザ」）。',
    isManual: true,
  },
  mpick: {
    title: 'スマホでやることを選ぶ',
    text: '押すと、その画面が開きます。',
    isManual: true,
  },
  connect: {
    title: '配信サイトにつなぐ',
    text: '配信を始めたら、画面の上の「配信に接続」を押してつなぎます。緑になれば、ギフトが届くようになります。',
    phoneText: '配信を始めたら、下のボタンでつなぎます。緑になれば準備完了です。',
    isDone: ({ isLive }) => isLive,
    isManual: true,
  },
};

type Groups = readonly Readonly<{ title: string; steps: readonly StepId[] }>[];

const PREPARE = { title: '準備する', steps: ['login', 'style', 'svc'] } as const;
const CONNECT = { title: '配信につなぐ', steps: ['connect'] } as const;
const NOT_KNOWN = { title: '', steps: [] } as const;

const START_GROUPS: Readonly<Record<Style | 'none', Groups>> = {
  none: [PREPARE, NOT_KNOWN, NOT_KNOWN, CONNECT],
  game: [
    PREPARE,
    { title: 'アプリを入れる', steps: ['app'] },
    { title: 'ゲームを用意する', steps: ['game', 'gameset', 'gameov'] },
    CONNECT,
  ],
  overlay: [
    PREPARE,
    { title: '演出を選ぶ', steps: ['ovpick'] },
    { title: '配信ソフトに貼る', steps: ['paste'] },
    CONNECT,
  ],
};

/** Each is a group of its own. */
const START_M = (['login', 'svc', 'mpick', 'connect'] as const).map((id) => ({
  title: START_STEPS[id].title,
  steps: [id],
}));

type Road = Pick<Facts, 'onPhone' | 'style'>;

const groupsOf = ({ onPhone, style }: Road): Groups => (onPhone ? START_M : START_GROUPS[style ?? 'none']);

export function flowSteps(road: Road): StepId[] {
  return groupsOf(road).flatMap(({ steps }) => steps);
}

/** Everybody who shows how far the streamer is has it from here. `current`: the first step to do; null when all is done. */
export function flowState(facts: Facts) {
  const groups = groupsOf(facts).map((group) => ({
    ...group,
    isDone: group.steps.length > 0 && group.steps.every((id) => stepDone(id, facts)),
  }));
  const current = flowSteps(facts).find((id) => !stepDone(id, facts)) ?? null;
  return { groups, current, done: groups.filter(({ isDone }) => isDone).length, total: groups.length };
}

export function stepDone(id: StepId, facts: Facts): boolean {
  const { isDone, isManual } = START_STEPS[id];
  return isDone?.(facts) === true || (isManual === true && facts.marks.includes(id));
}

/** There is still something to change in it. */
export function flowReopenable(id: StepId, facts: Facts): boolean {
  const { isDone, isManual } = START_STEPS[id];
  return id === 'style' || id === 'svc' || (isManual === true && !isDone?.(facts));
}

/** The nearest step on either side at which there is something to do. */
export function stopBeside(id: StepId, way: 'back' | 'on', facts: Facts): StepId | null {
  const steps = flowSteps(facts);
  const place = steps.indexOf(id);
  const beside = way === 'on' ? steps.slice(place + 1) : steps.slice(0, place).reverse();
  return beside.find((one) => isStop(one, facts)) ?? null;
}

/** What a press on a group's number shows. */
export function entryOf(steps: readonly StepId[], facts: Facts): StepId | null {
  return steps.find((id) => !stepDone(id, facts)) ?? steps.find((id) => isStop(id, facts)) ?? steps[0] ?? null;
}

function isStop(id: StepId, facts: Facts): boolean {
  return id !== 'login' && (!stepDone(id, facts) || flowReopenable(id, facts));
}
