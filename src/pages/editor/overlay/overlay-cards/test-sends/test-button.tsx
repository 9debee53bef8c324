import { PLATFORM_LABEL } from '../../../../../rules/platforms.ts';
import { SITES } from '../../../account/index.ts';
import { Badge, Button, Icon, Menu, Segments } from '../../../ui/index.ts';
import type { OverlayCard } from '../card/card.ts';
import {
  choiceOf,
  chooseTest,
  sendChoice,
  sendSubscription,
  setTestSite,
  testedCard,
  testSite,
  testSites,
} from './send.ts';
import { choiceText, offersOf, type TestChoice, testNote, testsOf } from './test-choice.ts';

const SUB_TITLE = '見本のサブスクを1件流して見え方を確認（「サブスクでも動かす」などの設定が ON のときに動きます）';
const GIFT: TestChoice = { m: 'gift', k: null };

/** Sends something to this one overlay, here and in the streaming software. The button remembers what. */
export function TestButton({ card }: { card: OverlayCard }) {
  const { kind } = card;
  const tested = testedCard(card);
  const { gifts, subs } = offersOf(tested);
  const title = titleOf(card);
  if (kind.cat === 'subscribe' || (!gifts && !subs)) {
    const send = () => (kind.cat === 'subscribe' ? sendSubscription(tested) : sendChoice(card, GIFT));
    return (
      <Button icon="send" title={title} onPress={send}>
        テスト送信
      </Button>
    );
  }
  const choice = choiceOf(tested);
  const what = choiceText(choice, tested);
  const first = kind.cat === 'comment' ? 'コメント' : 'ギフト';
  return (
    <div class="test-button">
      <Button icon="send" title={`${title}（▾ で選んだ物を送る）`} onPress={() => sendChoice(card, choice)}>
        テスト送信
        {what && <Badge kind="quiet">{what}</Badge>}
      </Button>
      <Menu
        look="icon"
        label={gifts ? 'どこのギフトで・何を送るかを選ぶ' : `${first}／サブスク／両方を選んで送る`}
        button={<Icon name="open" />}
      >
        {(close) => <TestMenu card={card} first={gifts ? null : first} hasSubs={subs} close={close} />}
      </Menu>
    </div>
  );
}

interface TestMenuProps {
  card: OverlayCard;
  /** The one thing that is sent besides subscriptions. Null for a list of gifts. */
  first: string | null;
  hasSubs: boolean;
  close(): void;
}

function TestMenu({ card, first, hasSubs, close }: TestMenuProps) {
  const shared = { card, close };
  return (
    <div class="test-menu">
      {first === null ? <Gifts {...shared} /> : <Choice {...shared} label={first} choice={GIFT} />}
      {hasSubs && first === null && <h4>サブスク</h4>}
      {hasSubs && <Choice {...shared} label="サブスク" choice={{ m: 'sub', k: null }} title={SUB_TITLE} />}
      {hasSubs && <Choice {...shared} label="両方" choice={{ m: 'both', k: null }} />}
    </div>
  );
}

function Gifts(props: Pick<TestMenuProps, 'card' | 'close'>) {
  const tested = testedCard(props.card);
  const sites = testSites(tested);
  const site = testSite(tested);
  return (
    <>
      {sites.length > 1 && (
        <>
          <h4>どこのギフトで送る</h4>
          <Segments
            label="どこのギフトで送る"
            value={site}
            options={sites.map((one) => ({ value: one, label: PLATFORM_LABEL(one), icon: SITES[one].logo }))}
            onChange={setTestSite}
          />
        </>
      )}
      <h4>何を送る</h4>
      {testsOf(tested).map((test, k) => (
        <Choice
          key={test.label}
          {...props}
          label={test.label}
          choice={{ m: 'gift', k }}
          note={testNote(test, tested, site)}
        />
      ))}
    </>
  );
}

interface ChoiceProps extends Pick<TestMenuProps, 'card' | 'close'> {
  label: string | undefined;
  choice: TestChoice;
  note?: string;
  title?: string;
}

/** Is sent at once, and from then on by the button. */
function Choice({ card, close, label, choice, note, title }: ChoiceProps) {
  const tested = testedCard(card);
  const { m, k } = choiceOf(tested);
  const isChosen = m === choice.m && (k ?? 0) === (choice.k ?? 0);
  return (
    <button
      type="button"
      class="menu-row"
      aria-pressed={isChosen}
      title={title}
      onClick={() => {
        close();
        chooseTest(tested, choice);
        void sendChoice(card, choice);
      }}
    >
      <span class="test-name">
        <span>{label}</span>
        {note && <small>{note}</small>}
      </span>
      {isChosen && (
        <span class="menu-end">
          <Icon name="check" />
        </span>
      )}
    </button>
  );
}

function titleOf({ kind }: OverlayCard): string {
  if (kind.file === 'goal-gauge') return '目標の5分の1を足して見え方を確認（この画面とOBSの中だけ・保存しません）';
  if (kind.cat === 'comment') return '見本のコメントを1件流して見え方を確認';
  return '本番と同じ偽ギフトを1個流して見え方を確認';
}
