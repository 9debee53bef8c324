import { canLaunch, launchProgram } from '../../../frame/launch-program.ts';
import { Button, Icon } from '../../../ui/index.ts';
import { Figure } from '../figure.tsx';

const PACKED_FILE = '/download/file';

interface Browser {
  /** Stands in its user agent. Some name others as well: the first that fits is the one. */
  mark: string;
  text: string;
  picture?: string;
}

/** Where each browser shows what it has saved. */
const BROWSERS: readonly Browser[] = [
  {
    mark: 'Edg/',
    text: '画面の右上にダウンロードの一覧が出ます。もし「安全にダウンロードできません」と出て止まったときは、そのファイルの右はしにある「点が3つ」を押して「保存」を選んでください（さらに確認が出たら「詳細表示」→「保持する」）。',
    picture: '/guide/dl-edge.svg',
  },
  { mark: 'OPR/', text: 'ブラウザの右上、または画面の下にZIPが出ます。' },
  { mark: 'Firefox/', text: '画面の右上にダウンロードの矢印が出ます。押すと保存したZIPが一覧に出てきます。' },
  {
    mark: 'Chrome/',
    text: '画面の右上に「↓」のマークが出て、そこにZIPが入ります。押すと保存先が開きます。',
    picture: '/guide/dl-chrome.svg',
  },
  { mark: '', text: 'ブラウザの右上、または画面の下にZIPが出ます。' },
];

/** How the program gets onto the streamer's computer. */
export function AppStep() {
  const browser = BROWSERS.find(({ mark }) => navigator.userAgent.includes(mark));
  return (
    <>
      <div class="guide-app">
        {/* It is saved, and the page stays where it is. */}
        <a class={`button button-${canLaunch ? 'normal' : 'main'}`} href={PACKED_FILE}>
          <Icon name="download" />
          Windows用アプリをダウンロード
        </a>
        {canLaunch && (
          <Button kind="main" icon="play" onPress={launchProgram}>
            アプリを起動
          </Button>
        )}
      </div>
      <ol class="guide-download">
        <li>
          <strong>上のボタンを押す</strong>
          <p>ZIPファイルが保存されます。押しても画面は変わりませんが、それで正常です。</p>
        </li>
        <li>
          <strong>保存されたZIPを開く</strong>
          <p>{browser?.text}</p>
          {browser?.picture && <Figure path={browser.picture} title="ブラウザのダウンロードの一覧" />}
        </li>
        <li>
          <strong>ZIPを解凍する</strong>
          <p>ZIPを右クリックして「すべて展開」を押します。</p>
          <Figure path="/guide/dl-unzip.svg" title="ZIPを「すべて展開」するところ" />
        </li>
        <li>
          <strong>出てきたファイルを開く（青い画面が出ます）</strong>
          <p>
            解凍して出てきた「Plumivo Live Works Setup
            …」を開くと、「WindowsによってPCが保護されました」という青い画面が出ます。
          </p>
          <Figure path="/guide/dl-smartscreen.svg" title="「WindowsによってPCが保護されました」の画面" />
        </li>
        <li>
          <strong>インストールが終わったら、アプリを起動します。</strong>
        </li>
      </ol>
      <Figure
        path="/guide/start-app-launch.webp"
        title="画面右上の「アプリを起動」"
        caption="インストールしたら、上の「アプリを起動」を押します。アプリが開き、このアカウントとつながります。"
      />
    </>
  );
}
