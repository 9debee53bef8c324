/*
 * Works out a main text and a note from kind, the settings and the clock, and writes them once a
 * second. The methods look and play, and WinGoal.show on the window, each store what they are told
 * and then call show, so it has to cope with settings that have not come yet.
 */
import type { CardValues } from '../../../../src/rules/overlay/card-definition.ts';
import { type CreateDrawing, make } from '../stage.ts';

/** What the set's page tells it of the smart bar's numbers. */
interface WinGoalNumbers {
  winCurrent?: number;
  goalCurrent?: number | null;
  previewGoalAdd?: number;
  winGoal?: number;
}

declare global {
  interface Window {
    WinGoal?: { show(numbers: WinGoalNumbers): void };
  }
}

/** Words and numbers that stand there. */
export const standing: CreateDrawing = (stage, kind) => {
  const words = make(stage, 'words');
  const note = make(stage, 'note');
  let values: CardValues = {};
  let numbers: WinGoalNumbers = {};
  let playing = '';

  function show() {
    const now = new Date();
    const time = now.toLocaleTimeString('ja-JP', {
      hour: '2-digit',
      minute: '2-digit',
      ...(values.seconds !== false && { second: '2-digit' }),
    });
    // Hour 24 is the next local midnight, so this is the time left in milliseconds. At 22:30 it is
    // 5400000, which reads as 01:30:00 when taken as a date in UTC; local time would shift it.
    const midnight = new Date(now).setHours(24, 0, 0, 0) - now.getTime();
    const left = new Date(midnight).toISOString().slice(11, values.seconds === false ? 16 : 19);
    const { winCurrent = 0, goalCurrent, previewGoalAdd = 0, winGoal = 0 } = numbers;
    // A current goal of 0 counts as one. Only without any is it worked out, as 10 + 2 = 12.
    const goal = `ゴール ${goalCurrent ?? winGoal + previewGoalAdd}`;
    // All entries are built at each call, whatever the kind. For battle-mist, 2 digits turn 3840
    // into 38.4, then 38, then 3800. An unlisted kind shows its own name.
    const [text, below = ''] = {
      'kit-clock': [time],
      'kit-newyear': [left, String(values.words).replaceAll('\t', ' ')],
      'kit-birthday': [left, String(values.words).replaceAll('\t', ' ')],
      battle: [playing ? `▶ ${playing}` : '', ''],
      'battle-mist': [String(Math.round(3840 / 10 ** Number(values.digits)) * 10 ** Number(values.digits)), '相手の点'],
      captcha: ['信号機を選んでください', `${values.count} 問・${values.sec} 秒`],
      'captcha-icon': ['自分のアイコンを選んでください', `${values.count} 問・${values.sec} 秒`],
      'kit-win-goal': values.shape === 'goal' ? [goal] : [`${winCurrent} 勝`, goal],
    }[kind] ?? [kind];
    if (words.textContent !== text) words.textContent = text ?? '';
    note.textContent = below;
  }

  if (kind === 'kit-win-goal') {
    window.WinGoal = {
      show(news) {
        numbers = news;
        show();
      },
    };
  }
  setInterval(show, 1000);

  return {
    look(news) {
      values = news;
      stage.style.setProperty('--size', String(values.size ?? 1));
      stage.style.setProperty('--text-colour', String(values.textColor ?? '#fff'));
      stage.dataset.face = String(values.face ?? values.shape ?? '');
      stage.classList.toggle('framed', values.frame === true);
      show();
    },
    take() {},
    play(key, isOn) {
      playing = isOn ? key : '';
      show();
    },
  };
};
