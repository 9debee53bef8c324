import { cutText } from '../../../rules/text.ts';
import { guard } from '../../lib/guard.ts';
import { translated } from '../../lib/translated.ts';
import type { Services } from '../../services.ts';
import { mcSafeCmdName, mcSanitize } from './clean-text.ts';
import { LONGEST_COMMAND } from './rcon-connection.ts';
import {
  BRAND,
  GOAL_COLORS,
  mcChatNameBody,
  mcTextPart,
  PLATFORM_MARK,
  type TextPart,
  TITLE_TIMES,
} from './wording.ts';

/**
 * Shows in the game what happens on the stream: chat lines, titles, fireworks. All of it is decoration: nothing here
 * fails, waits or tells the streamer of a failure.
 */
export interface GameTexts {
  showChat(username: string, viewerName: string, comment: string, platform?: string | null): void;
  /** `coins`: of all `count` gifts together. */
  showGiftChat(
    username: string,
    senderName: string,
    giftName: string,
    count: number,
    coins: number | null,
    platform?: string | null,
  ): void;
  /** `extra`: how many likes. */
  showEventChat(
    username: string,
    kind: 'like' | 'follow' | 'share' | 'member',
    viewerName: string,
    extra?: unknown,
    platform?: string | null,
  ): void;
  showTitle(username: string, title: string, subtitle: string): void;
  /** One rocket above the streamer's player. */
  showFirework(username: string): void;
  showGoalTitle(current: number, goal: number, reached: boolean): void;
  showClearTitle(): void;
  /** A viewer's name for `{viewer}` in a command; never empty. Put it in with a replacer function. */
  mcSafeCmdName(name: string | null | undefined, handle?: string | null): string;
  /** A fixed Japanese text of the game in the streamer's language. */
  mcTr(text: string): string;
  /** What the game's chat repeats. */
  mcChatSettings(): Record<ChatSwitch, boolean>;
}

/** What the game's chat repeats, until the streamer chooses. Likes, shares and arrivals can come in floods. */
const MCCHAT_DEFAULTS = {
  enabled: true,
  comment: true,
  gift: true,
  like: false,
  follow: true,
  share: false,
  member: false,
};
type ChatSwitch = keyof typeof MCCHAT_DEFAULTS;

/** Elsewhere the page names the kind: "Super Chats". */
const PAID_MESSAGES: Readonly<Record<string, string>> = {
  スーパーチャット: '（1件の）スーパーチャット',
  スーパーステッカー: '（1件の）スーパーステッカー',
};

const ROCKET =
  '{LifeTime:25,FireworksItem:{id:"minecraft:firework_rocket",count:1,components:{"minecraft:fireworks":{flight_duration:1,explosions:[{shape:"small_ball",colors:[I;14188952,4312372,14602026,6719955]}]}}}}';

export function createGameTexts(
  services: Pick<Services, 'config' | 'connections' | 'db' | 'log' | 'player' | 'rcon'>,
): GameTexts {
  const mcTr = (text: string) => translated(services.config, text);

  /** Rules know a paid message by its Japanese name. */
  function shownGift(giftName: string): string {
    const one = PAID_MESSAGES[giftName];
    const shown = one && mcTr(one);
    return !shown || shown === one ? giftName : shown;
  }

  function send(commands: string[], username: string) {
    void services.rcon.sendViaRcon(commands, 1, 0, username, { silent: true });
  }

  let goalTitle: string[] | null = null;
  let goalIsOnItsWay = false;

  /**
   * One gift can change the goal a hundred times at once. Side by side the titles would overtake each other and an old
   * number stay on the screen, so while one is on its way only the newest waits.
   */
  async function sendGoalTitle(commands: string[]) {
    goalTitle = commands;
    if (goalIsOnItsWay) return;
    goalIsOnItsWay = true;
    while (goalTitle) {
      const next: string[] = goalTitle;
      goalTitle = null;
      await services.rcon.sendViaRcon(next, 1, 0, null, { silent: true, canWait: true });
    }
    goalIsOnItsWay = false;
  }

  function isOn(name: ChatSwitch): boolean {
    const stored = services.db.getSetting(`mcchat_${name}`);
    return stored === null ? MCCHAT_DEFAULTS[name] : stored === '1';
  }

  /** One line for every player, when the streamer wants lines of this kind. */
  function sendMcChat(kind: ChatSwitch, username: string, platform: string | null | undefined, body: () => TextPart[]) {
    guard(services.log, 'mc', () => {
      if (!isOn('enabled') || !isOn(kind)) return;
      const mark = PLATFORM_MARK[platform ?? ''];
      const dot =
        mark && services.connections.connectedPlatformCount(username) >= 2 ? [{ text: '●', color: mark }] : [];
      const line = [...BRAND, ...dot, { text: ' ', color: 'white' }, ...body()];
      send([chatCommand(line)], username);
    });
  }

  return {
    mcSafeCmdName,
    mcTr,

    mcChatSettings() {
      const switches = Object.keys(MCCHAT_DEFAULTS) as ChatSwitch[];
      return Object.fromEntries(switches.map((name) => [name, isOn(name)])) as Record<ChatSwitch, boolean>;
    },

    showChat(username, viewerName, comment, platform) {
      if (!mcSanitize(comment)) return;
      sendMcChat('comment', username, platform, () => mcChatNameBody(viewerName, [mcTextPart(comment, 'white')]));
    },

    showGiftChat(username, senderName, giftName, count, coins, platform) {
      sendMcChat('gift', username, platform, () =>
        mcChatNameBody(senderName, [
          mcTextPart(`${shownGift(giftName)}×${count || 1}`, 'red'),
          { text: ` (◆${coins || 0})`, color: 'gray' },
        ]),
      );
    },

    showEventChat(username, kind, viewerName, extra, platform) {
      sendMcChat(kind, username, platform, () => {
        switch (kind) {
          case 'like':
            return mcChatNameBody(viewerName, [mcTextPart(`❤×${Number(extra) || 0}`, 'red')]);
          case 'follow':
            return mcChatNameBody(viewerName, [mcTextPart(mcTr('フォローしました'), 'green')]);
          case 'share':
            return mcChatNameBody(viewerName, [mcTextPart(mcTr('配信をシェアしました'), 'aqua')]);
          case 'member': {
            const grey = 'dark_gray';
            return mcChatNameBody(viewerName, [mcTextPart(mcTr('視聴に来ました'), grey)], grey, grey);
          }
        }
      });
    },

    showTitle(username, title, subtitle) {
      send(titleCommands(bold(oneLine(title), 'red'), bold(oneLine(subtitle), 'yellow')), username);
    },

    showFirework(username) {
      guard(services.log, 'mc', () => {
        const player = services.player.getResolved();
        if (!player || /["\\]/.test(player) || !services.db.getUser(username)) return;
        send([`execute at ${player} run summon firework_rocket ~ ~3 ~ ${ROCKET}`], username);
      });
    },

    showGoalTitle(current, goal, reached) {
      const labelColor = reached ? GOAL_COLORS.labelDone : GOAL_COLORS.label;
      const numberColor = reached ? GOAL_COLORS.numDone : GOAL_COLORS.num;
      const title = [
        bold('GOAL ', labelColor),
        bold(String(current), numberColor),
        bold('/', GOAL_COLORS.slash),
        bold(String(goal), numberColor),
      ];
      const subtitle = reached
        ? bold('COMPLETE!', GOAL_COLORS.complete)
        : bold(`${Math.max(0, goal - current)} TO GO!`, GOAL_COLORS.toGo);
      void sendGoalTitle([TITLE_TIMES, ...titleCommands(title, subtitle)]);
    },

    showClearTitle() {
      const title = [
        bold('★ ', '#FFD24D'),
        bold('C', '#FF5555'),
        bold('L', '#FFAA00'),
        bold('E', '#FFEE55'),
        bold('A', '#55FF55'),
        bold('R', '#55E0FF'),
        bold('!', '#FF66CC'),
        bold(' ★', '#FFD24D'),
      ];
      void sendGoalTitle([TITLE_TIMES, ...titleCommands(title, bold('ALL CLEAR!', '#FFEE55'))]);
    },
  };
}

/** The game's console refuses a command that is too long, so the longest text in it is cut. */
function chatCommand(line: TextPart[]): string {
  for (;;) {
    const command = `tellraw @a ${JSON.stringify(line)}`;
    const excess = Buffer.byteLength(command) - LONGEST_COMMAND;
    if (excess <= 0) return command;
    const longest = line.reduce((one, other) => (other.text.length > one.text.length ? other : one));
    // No letter takes more than three bytes.
    longest.text = `${cutText(longest.text, longest.text.length - 1 - Math.ceil(excess / 3))}…`;
  }
}

/** The title comes last: it makes both appear. */
function titleCommands(title: TextPart | TextPart[], subtitle: TextPart): string[] {
  return [`title @a subtitle ${JSON.stringify(subtitle)}`, `title @a title ${JSON.stringify(title)}`];
}

function bold(text: string, color: string): TextPart {
  return { text, color, bold: true };
}

/** The game refuses a title with a line break in it. */
function oneLine(text: string): string {
  return text.replace(/\p{Cc}/gu, ' ');
}
