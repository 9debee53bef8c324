/** What stands on this page, and in which groups, is for the eye; the windows below it are for the hand. */
import { signal } from '@preact/signals';
import { type ComponentChildren, render } from 'preact';
import {
  appAlert,
  appChoice,
  appConfirm,
  Badge,
  Button,
  Empty,
  Failed,
  Guarded,
  IconButton,
  Mark,
  pcToast,
  Questions,
  TextField,
  Toast,
  Window,
} from '../../src/pages/editor/ui/index.ts';

function Group({ title, children }: { title: string; children: ComponentChildren }) {
  return (
    <section class="parts-group">
      <h2>{title}</h2>
      {children}
    </section>
  );
}

const Row = ({ children }: { children: ComponentChildren }) => <div class="parts-row">{children}</div>;

const nothing = () => {};
const keyword = signal('こんにちは');
const amount = signal('');
/** What was done last, for the eye and for tests. */
const done = signal('');
const openWindows = signal(0);

function Buttons() {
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
        <IconButton icon="copy" label="コピー" onPress={nothing} />
        <IconButton icon="trash" label="削除" danger onPress={nothing} />
        <IconButton icon="eye" label="表示" onPress={nothing} />
      </Row>
    </Group>
  );
}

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
    </Group>
  );
}

function Fields() {
  return (
    <Group title="入力">
      <TextField label="キーワード" value="" placeholder="例: こんにちは" onChange={nothing} />
      <TextField
        label="キーワード"
        value={keyword.value}
        onChange={(text) => {
          keyword.value = text;
        }}
      />
      <TextField
        label="ちょうどいくつ（コイン）"
        value={amount.value}
        placeholder="例: 100"
        wrong={amount.value ? undefined : '「ちょうどいくつ」に数を入れてください'}
        onChange={(text) => {
          amount.value = text;
        }}
      />
    </Group>
  );
}

function Broken(): never {
  throw new Error('This part of the practice page always breaks');
}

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
      <Group title="壊れた">
        <Guarded name="ゲーム">
          <Broken />
        </Guarded>
      </Group>
    </>
  );
}

function Floating() {
  const tell = async (answer: Promise<unknown>) => {
    done.value = String(await answer);
  };
  return (
    <Group title="重なるもの">
      <Row>
        <Button onPress={() => pcToast('✅ 接続を切りました')}>toast</Button>
        <Button onPress={() => tell(appAlert('コピーできませんでした。\nもう一度押してください。'))}>alert</Button>
        <Button
          onPress={() =>
            tell(
              appConfirm(
                '「地震と噴火でぐちゃぐちゃ」を削除しますか？\nこのセットのアクションに加え、サーバーデータ（ワールドの建築・進行状況を含む）も削除されます。\n元に戻せません。',
                { okLabel: '削除する', danger: true },
              ),
            )
          }
        >
          confirm
        </Button>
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
        <Button
          onPress={() => {
            openWindows.value = 1;
          }}
        >
          window
        </Button>
      </Row>
      <output>{done.value}</output>
      {openWindows.value > 0 && <PracticeWindow />}
    </Group>
  );
}

function PracticeWindow() {
  const close = () => {
    openWindows.value = 0;
  };
  return (
    <Window
      title="アクションを編集"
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
      <Fields />
    </Window>
  );
}

function Parts() {
  return (
    <>
      <main class="parts">
        <Buttons />
        <Marks />
        <Fields />
        <States />
        <Floating />
      </main>
      <Toast />
      <Questions />
    </>
  );
}

render(<Parts />, document.body);
