/** What stands on this page, and in which groups, is for the eye; the windows below it are for the hand. */
import { computed, signal } from '@preact/signals';
import { type ComponentChildren, render } from 'preact';
import {
  AddNamed,
  appAlert,
  appChoice,
  appConfirm,
  Badge,
  Band,
  Button,
  Chip,
  ColourField,
  CopyField,
  DateField,
  DragList,
  EmojiText,
  Empty,
  Failed,
  Fold,
  FrameBox,
  Guarded,
  Icon,
  IconButton,
  Lamp,
  ListRow,
  Mark,
  Menu,
  NamedRow,
  Panel,
  PickField,
  Progress,
  pcToast,
  Questions,
  SaveState,
  Segments,
  Select,
  SliderRow,
  Switch,
  TextField,
  TickBox,
  Toast,
  TriggerIcon,
  Window,
} from '../../src/pages/editor/ui/index.ts';

/**
 * Wraps each block of samples in a section with its own heading.
 */
function Group({ title, children }: { title: string; children: ComponentChildren }) {
  return (
    <section class="parts-group">
      <h2>{title}</h2>
      {children}
    </section>
  );
}

const Row = ({ children }: { children: ComponentChildren }) => <div class="parts-row">{children}</div>;

/**
 * Stands in wherever a part requires a handler but the press should leave the page as it is.
 */
const nothing = () => {};

/** What the page's fields are set to. */
const values = signal({
  name: 'ねこ',
  keyword: 'こんにちは',
  coins: '',
  mode: 'contains',
  width: 320,
  volume: 80,
  look: 'bar',
  trigger: 'gift',
  filter: 'all',
  hardcore: true,
  day: false,
  running: true,
  busy: false,
  colour: '#2563eb',
  date: '2026-03-05',
  theme: 'お正月',
  slot: 'いつもの',
  rules: ['ゾンビを3体よぶ', 'おなかと体力を回復', 'ニワトリの雨', '氷づけ'],
});
/**
 * Taken from the starting values, so a new field above is at once known to set, with the type of
 * its first value.
 */
type Values = typeof values.value;
/**
 * The array is kept between changes, so a render without one hands FrameBox the same reference.
 * Any change to values makes a new array, even if the theme is the same, because set replaces the
 * whole object.
 */
const themeNews = computed(() => [{ theme: values.value.theme }]);

/** What a part does that changes one of them. */
const set =
  <Name extends keyof Values>(name: Name) =>
  (value: Values[Name]) => {
    // Signals tell their readers only of a new reference, so the object is copied rather than
    // changed in place. It is read at the moment of the call, so two calls in a row keep both
    // changes.
    values.value = { ...values.value, [name]: value };
  };

/** What was done last, for the eye and for tests. */
const done = signal('');
/**
 * Adds to the text instead of replacing it, so each press can be told apart: two presses after an
 * empty start read +1+1. The text is shown by the output in Floating.
 */
const count = () => {
  done.value += '+1';
};
/**
 * Both flags are read in Floating, which puts the windows into the page only while they are true.
 * A closed window is therefore taken out altogether, not hidden.
 */
const isWindowOpen = signal(false);
const isDrawerOpen = signal(false);

function Buttons() {
  // Reading the signal here makes the component render again at any change of values, not just of
  // running. The other groups that read it do the same.
  const { running } = values.value;
  return (
    <Group title="ボタン">
      <Row>
        <Button kind="main" onPress={nothing}>
          保存
        </Button>
        <Button onPress={nothing}>実行</Button>
        <Button kind="quiet" onPress={nothing}>
          キャンセル
        </Button>
        <Button kind="deciding" onPress={nothing}>
          削除する
        </Button>
        <Button kind="danger" onPress={nothing}>
          ワールドリセット
        </Button>
      </Row>
      <Row>
        <Button onPress={nothing}>指を置く</Button>
        <Button onPress={nothing}>選んでいる</Button>
        <Button disabled onPress={nothing}>
          押せない
        </Button>
        <Button busy onPress={nothing}>
          作成中…
        </Button>
      </Row>
      <Row>
        <IconButton icon="copy" label="コピー" onPress={count} />
        <IconButton icon="trash" label="削除" danger onPress={nothing} />
        <IconButton icon="eye" label="表示" onPress={nothing} />
        <Switch bare label="動かす" on={running} onChange={set('running')} />
        <Switch bare label="動かす" on={!running} onChange={nothing} />
        <Switch bare label="動かす" on disabled onChange={nothing} />
      </Row>
    </Group>
  );
}

/**
 * Reads no signal, so what stands here is fixed. Every state is given as its own element, side by
 * side.
 */
function Marks() {
  return (
    <Group title="しるし">
      <Row>
        <Mark kind="connected">TikTok接続中</Mark>
        <Mark kind="running">マイクラ起動中</Mark>
        <Mark kind="current">使用中</Mark>
      </Row>
      <Row>
        <Badge>NEW</Badge>
        <Badge>β版</Badge>
        <Badge kind="quiet">期間限定 ～1/15</Badge>
        <Badge>OFF</Badge>
        <Badge icon="repeat">×3 · 0.5秒</Badge>
        <Badge kind="amber">要更新</Badge>
      </Row>
      <Row>
        {['gift', 'subscribe', 'like', 'follow', 'chat', 'custom'].map((kind) => (
          <TriggerIcon key={kind} kind={kind} />
        ))}
        <Lamp is="idle" word="停止中" />
        <Lamp is="pending" word="起動中" />
        <Lamp is="waiting" word="起動していません" />
        <Lamp is="active" word="動作中" />
        <Lamp is="bad" word="停止しました" />
      </Row>
      <p>
        <EmojiText text="🎁 ギフト ❤️ いいね ★ お気に入り ✓" />
      </p>
    </Group>
  );
}

/**
 * Also rendered inside PracticeWindow. Both copies read and write the same fields, so typing in
 * one changes the other.
 */
function Texts() {
  // The coins are a text and start empty, so their field begins with its error message. Any text
  // at all takes the message away; it is not checked for being a number.
  const { keyword, coins, mode } = values.value;
  return (
    <Group title="入力">
      <TextField label="キーワード" value="" placeholder="例: こんにちは" onChange={nothing} />
      <TextField label="キーワード" value={keyword} onChange={set('keyword')} />
      <TextField
        label="ちょうどいくつ（コイン）"
        value={coins}
        placeholder="例: 100"
        wrong={coins ? undefined : '「ちょうどいくつ」に数を入れてください'}
        onChange={set('coins')}
      />
      <Select
        label="モード"
        value={mode}
        options={[
          { value: 'contains', label: 'キーワードを含む' },
          { value: 'equals', label: 'キーワードと同じ' },
        ]}
        onChange={set('mode')}
      />
    </Group>
  );
}

/**
 * The sliders, segments and ticks all write to values through set. The numbers on the two chips
 * are fixed and do not follow the filter.
 */
function Numbers() {
  const { width, volume, look, filter, hardcore, day } = values.value;
  return (
    <Group title="加減">
      <SliderRow label="横幅" value={width} min={160} max={640} onChange={set('width')} />
      <SliderRow label="音量" value={volume} min={0} max={100} unit="%" onChange={set('volume')} />
      <Segments
        label="形"
        value={look}
        options={[
          { value: 'bar', label: 'バー' },
          { value: 'list', label: 'リスト' },
          { value: 'slim', label: 'スリム' },
        ]}
        onChange={set('look')}
      />
      <Row>
        <Chip chosen={filter === 'all'} count={13} onPress={() => set('filter')('all')}>
          すべて
        </Chip>
        <Chip chosen={filter === 'gift'} count={8} icon="gift" onPress={() => set('filter')('gift')}>
          ギフト
        </Chip>
      </Row>
      <Row>
        <TickBox label="ハードコア" on={hardcore} onChange={set('hardcore')} />
        <TickBox label="ずっと昼" on={day} onChange={set('day')} />
      </Row>
    </Group>
  );
}

/**
 * Shows the four saving states at once, where a real editor would be in one at a time. The part
 * and the text of the progress bar are given separately and have to be kept in step by hand: 0.42
 * and 42%.
 */
function Saving() {
  return (
    <Group title="保存と進み具合">
      <SaveState state={{ is: 'saving' }} />
      <SaveState state={{ is: 'saved' }} />
      <SaveState state={{ is: 'failed', message: '保存できませんでした' }} />
      <SaveState
        state={{
          is: 'refused',
          message: '設定を読み込めませんでした（触っても保存しません／画面を再読み込みしてください）',
        }}
      />
      <Progress part={0.42} text="ダウンロード中 42%" />
    </Group>
  );
}

/**
 * Throws while it is being rendered, so it must stand inside Guarded, and States has the only one
 * on this page. The return type never is what lets a function without any markup be used as a
 * component.
 */
function Broken(): never {
  throw new Error('This part of the practice page always breaks');
}

/**
 * Needs no outer element of its own, as its groups become direct children of main.
 */
function States() {
  return (
    <>
      <Group title="何もない">
        <Empty
          icon="gift"
          text="セットがありません。上の「ゲームを探す」から始めるか、「＋ 空のセットを新規作成」から作成できます。"
        />
      </Group>
      <Group title="読めなかった">
        <Failed text="ゲームの一覧を読み込めませんでした。通信を確認してください。" onRetry={nothing} />
      </Group>
      <Group title="知らせ">
        <Band
          kind="red"
          title="いま このセットの演出は動きません"
          text="配信は「耐久」ですが、動いているのは「歓迎」です"
          action={{ label: '耐久 に切り替える', onPress: nothing }}
        />
        <Band kind="amber" title="このセットは いま使われていません" text="配信で使われているのは「歓迎」です" />
      </Group>
      <Group title="壊れた">
        <Guarded name="ゲーム">
          <Broken />
        </Guarded>
      </Group>
    </>
  );
}

/**
 * Several fields here belong to other groups as well: the two ticks are those of Numbers, the
 * colour is used by Lists, and the chosen profile becomes part of the frame's address there.
 */
function Panels() {
  // Two segment rows share trigger, and the second offers just gift and like. After a choice of
  // follow in the first, none of the second's options matches the value.
  const { slot, trigger, colour, date, hardcore, day } = values.value;
  return (
    <Group title="まとまり">
      <Panel
        title="Minecraftサーバー"
        lamp={{ is: 'active', word: '動作中' }}
        action={
          <Button icon="stop" onPress={nothing}>
            停止
          </Button>
        }
      >
        <CopyField label="サーバーアドレス" value="localhost" />
        <Fold title="ゲーム内設定" startsOpen>
          <TickBox label="ハードコア" on={hardcore} onChange={set('hardcore')} />
          <TickBox label="ずっと昼" on={day} onChange={set('day')} />
        </Fold>
        <Fold title="プラグイン" count={2}>
          <p>BossBar</p>
        </Fold>
      </Panel>
      <Panel title="プロファイル">
        <div>
          {['いつもの', 'ボス戦'].map((name) => (
            <ListRow key={name} current={name === slot} count={name.length} onPress={() => set('slot')(name)}>
              {name}
            </ListRow>
          ))}
        </div>
      </Panel>
      <Segments
        label="トリガータイプ"
        value={trigger}
        options={[
          { value: 'gift', label: 'ギフト', icon: 'gift' },
          { value: 'subscribe', label: 'サブスク／メンバー', icon: 'star' },
          { value: 'like', label: 'いいね', icon: 'heart' },
          { value: 'follow', label: 'フォロー', icon: 'follow' },
          { value: 'chat', label: 'コメント', icon: 'comment' },
        ]}
        onChange={set('trigger')}
      />
      <Segments
        low
        label="音の選び方"
        value={trigger}
        options={[
          { value: 'gift', label: '自分で入れる', icon: 'export' },
          { value: 'like', label: '人気の音', icon: 'fire' },
        ]}
        onChange={set('trigger')}
      />
      <Fold title="詳細設定">
        <ColourField label="文字色" value={colour} onChange={set('colour')} />
        <DateField label="日にち" value={date} onChange={set('date')} />
      </Fold>
      <CopyField label="オーバーレイのURL" value="https://plumivo.example/o/k3f9" button="URLをコピー" />
      <CopyField label="オーバーレイのURL" value="https://plumivo.example/o/k3f9" button="URLをコピー" folded />
    </Group>
  );
}

/**
 * Also shown twice while PracticeWindow is open, with one shared order of rules.
 */
function Lists() {
  // Each rule is its own key in the DragList, so two rules with the same text would collide. The
  // slot goes into the frame's address and the theme into its news, so a new theme leaves the
  // address alone.
  const { slot, rules, theme, colour } = values.value;
  return (
    <Group title="並び">
      <DragList items={rules} keyOf={(rule) => rule} onMove={set('rules')}>
        {(rule, order) => (
          <div class="parts-rule">
            {order}
            {rule}
          </div>
        )}
      </DragList>
      <PickField
        label="テーマ"
        value={theme}
        options={['スタンダード', 'ネオン', 'お正月', '冬'].map((name) => ({
          value: name,
          label: name,
          note: name === 'お正月' && <Badge kind="quiet">期間限定 ～1/15</Badge>,
        }))}
        onChange={set('theme')}
      />
      <NamedRow order={null} name="妨害" color={colour} note="3ギフト" onEdit={nothing} onDelete={nothing} />
      <AddNamed title="新しいフラグを追加" label="フラグ名" placeholder="例：お助け" onAdd={async () => true} />
      <FrameBox title="ギフト一覧" src={`/frame?${slot}`} width={1920} height={258} news={themeNews.value} />
    </Group>
  );
}

/** Windows, menus and questions, which open only by a press. */
function Floating() {
  // Waits for a question to be answered and writes the answer as text for the output below, so a
  // confirmed question reads true. For the button with two questions, both are asked before either
  // is answered, and the answers come out in the order asked, such as true,false.
  const tell = async (answer: Promise<unknown>) => {
    done.value = String(await answer);
  };
  return (
    <Group title="重なるもの">
      <Row>
        <Button onPress={() => pcToast('✅ 接続を切りました')}>toast</Button>
        <Button onPress={() => tell(appAlert('コピーできませんでした。\nもう一度押してください。'))}>alert</Button>
        <Button onPress={() => tell(askToDelete())}>confirm</Button>
        <Button
          onPress={() =>
            tell(
              appChoice('どのワールドで始めますか？', {
                choices: [
                  { value: 'new', label: '新しいワールド', note: '今のワールドは残ります' },
                  { value: 'old', label: '前のワールド', note: '昨日の続きから' },
                  { value: 'none', label: 'キャンセル' },
                ],
              }),
            )
          }
        >
          choice
        </Button>
        <Button onPress={() => tell(Promise.all([appConfirm('1つ目ですか？'), appConfirm('2つ目ですか？')]))}>
          two
        </Button>
        <Button
          onPress={() => {
            // Only raises the flag; the window itself is rendered further down, after the output.
            // PracticeWindow lowers it again.
            isWindowOpen.value = true;
          }}
        >
          window
        </Button>
        <Button
          onPress={() => {
            isDrawerOpen.value = true;
          }}
        >
          window at the end
        </Button>
        <Menu
          look="icon"
          label="menu"
          button={<Icon name="more" />}
          items={[
            { label: 'コピー', icon: 'copy', onPress: nothing },
            { label: '削除', icon: 'trash', danger: true, onPress: () => tell(askToDelete()) },
          ]}
        />
      </Row>
      <Row>
        <Menu look="quiet" button="panel">
          <Panel title="素材の保存容量">
            <Button onPress={() => tell(askToDelete())}>confirm in panel</Button>
          </Panel>
        </Menu>
        <Button
          onPress={async () => {
            // The handler's promise stays open for 200 milliseconds, and only then is the press
            // counted. Presses that get through meanwhile each add their own +1.
            await new Promise((resolve) => setTimeout(resolve, 200));
            count();
          }}
        >
          slow
        </Button>
        <TextField
          label="名前"
          bare
          value={values.value.name}
          onChange={(text) => set('name')(text.trim())}
          onCommit={(text) => {
            // Shows the text as the field hands it over at the commit. The name itself is stored
            // trimmed at each change, so typing a space at the end gives the field back a value
            // that differs from what was typed, and the span beside it shows the stored one.
            done.value = `commit ${text}`;
          }}
          onCancel={() => {
            // Only notes that it happened. Whatever onChange has stored by then stays in values.
            done.value = 'cancel';
          }}
        />
        <span>{values.value.name}</span>
      </Row>
      <output>{done.value}</output>
      {isWindowOpen.value && <PracticeWindow />}
      {isDrawerOpen.value && (
        <Window
          atEnd
          title="お問い合わせ"
          onClose={() => {
            // Nothing else lowers this flag, so without it the window could not be closed.
            isDrawerOpen.value = false;
          }}
        >
          <p>返事はここに届きます。</p>
        </Window>
      )}
    </Group>
  );
}

/**
 * Shared by the confirm button, the menu, the panel in the menu and PracticeWindow, so that the
 * same question can be asked from different layers. It deletes nothing; the answer is all that
 * comes of it.
 */
function askToDelete(): Promise<boolean> {
  return appConfirm(
    '「地震と噴火でぐちゃぐちゃ」を削除しますか？\nこのセットのアクションに加え、サーバーデータ（ワールドの建築・進行状況を含む）も削除されます。\n元に戻せません。',
    { okLabel: '削除する', danger: true },
  );
}

/**
 * A window that holds fields, lists, a toast and a question, to see them work on top of the page.
 * Its fields write to values at once, so the page behind changes while it is open.
 */
function PracticeWindow() {
  // Both buttons in the foot and the window's own closing come here. Saving and cancelling are the
  // same, since the fields have already been stored.
  const close = () => {
    isWindowOpen.value = false;
  };
  // The busy tick inside sets the busy state of the very window it stands in. The question at the
  // end is passed without tell, so its answer does not reach the output.
  return (
    <Window
      title="アクションを編集"
      busy={values.value.busy}
      onClose={close}
      foot={
        <>
          <Button kind="main" onPress={close}>
            保存
          </Button>
          <Button kind="quiet" onPress={close}>
            キャンセル
          </Button>
        </>
      }
    >
      <TextField label="アクション名" startsFocused value={values.value.name} onChange={set('name')} />
      <TickBox label="busy" on={values.value.busy} onChange={set('busy')} />
      <Texts />
      <Lists />
      <Button onPress={() => pcToast('✅ 接続を切りました')}>toast in window</Button>
      <Button onPress={askToDelete}>confirm in window</Button>
    </Window>
  );
}

/**
 * Toast and Questions stand once, beside main and not within a group or window, so they stay in
 * place when a window that called for them goes away.
 */
function Parts() {
  return (
    <>
      <main class="parts">
        <Buttons />
        <Floating />
        <Marks />
        <Texts />
        <Numbers />
        <Saving />
        <States />
        <Panels />
        <Lists />
      </main>
      <Toast />
      <Questions />
    </>
  );
}

// Runs as soon as the module is loaded, so the body has to exist by then.
render(<Parts />, document.body);
