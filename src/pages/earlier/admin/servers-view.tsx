import { useState } from 'preact/hooks';
import type { ServerStatus } from '../../../rules/devices/game-server.ts';
import { LogLines } from '../../editor/live/log/log.tsx';
import { Badge, Button, Empty, Fold, Lamp, Progress, Reading, TextField } from '../../editor/ui/index.ts';
import { consoles, download, downloadOf, importWorld, type SetServer, servers, start, stop } from './servers.ts';

const LAMPS = {
  stopped: { is: 'idle', word: '停止中' },
  downloading: { is: 'pending', word: 'DL中...' },
  starting: { is: 'pending', word: '起動中...' },
  running: { is: 'active', word: '稼働中' },
  stopping: { is: 'pending', word: '停止中...' },
} as const satisfies Record<ServerStatus, object>;

export function ServersView() {
  const { value: all } = servers.value;
  return (
    <>
      <header class="sets-header">
        <h1>アクションセット別サーバー管理</h1>
        <Button icon="reload" onPress={() => servers.read()}>
          更新
        </Button>
      </header>
      <p class="panel-note">※ サーバー起動にはJava 17以降が必要です。RCON: localhost:25575</p>
      <p class="panel-note">※ 同時に起動できるサーバーは1台です（RCONポート競合のため）。</p>
      <p class="panel-note">{'※ セットごとに独立した data/servers/<setId>/ フォルダにサーバーが作成されます。'}</p>
      {!all && <Reading />}
      {all?.length === 0 && (
        <Empty icon="desktop" text="アクションセットがありません。配信者にセットを作成してもらってください。" />
      )}
      {all?.map((server) => (
        <Server key={server.setId} server={server} />
      ))}
    </>
  );
}

function Server({ server }: { server: SetServer }) {
  const { setId, setName = `セット${setId}`, username, serverKey, status, jarExists } = server;
  const percent = downloadOf(server);
  const lamp = LAMPS[status] ?? { is: 'idle', word: status };
  const isStopped = status === 'stopped';
  return (
    <article class="panel admin-card">
      <Fold
        title={setName}
        count={
          <span class="admin-facts">
            {`@${username ?? ''}`}
            <Badge kind="quiet">{serverKey}</Badge>
            {`data/servers/${setId}`}
            <Lamp {...lamp} />
            {lamp.word}
          </span>
        }
      >
        <div class="panel-buttons">
          <Button icon="download" disabled={!isStopped} onPress={() => download(setId)}>
            ダウンロード (26.1.2)
          </Button>
          <Button kind="main" icon="play" disabled={!isStopped || !jarExists} onPress={() => start(setId)}>
            起動
          </Button>
          <Button icon="stop" disabled={status !== 'running' && status !== 'starting'} onPress={() => stop(setId)}>
            停止
          </Button>
        </div>
        {percent !== null && <Progress part={percent / 100} text={`${percent}%`} />}
        <WorldImport setId={setId} />
        <Console setId={setId} />
      </Fold>
    </article>
  );
}

function WorldImport({ setId }: { setId: number }) {
  const [path, setPath] = useState('');
  return (
    <>
      <div class="admin-row">
        <TextField
          label="ワールドインポート"
          placeholder="フォルダパスまたはZIPファイルのパス"
          value={path}
          onChange={setPath}
        />
        <Button
          onPress={async () => {
            // Another one may have been typed meanwhile.
            if (await importWorld(setId, path)) setPath((typed) => (typed === path ? '' : typed));
          }}
        >
          インポート
        </Button>
      </div>
      <p class="panel-note">※ サーバーが停止中のときのみ実行できます。既存のワールドは上書きされます。</p>
    </>
  );
}

function Console({ setId }: { setId: number }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <Fold title="コンソール" onToggle={setOpen}>
      {isOpen && (
        <div class="admin-console">
          <LogLines all={consoles.value[setId] ?? []} label="コンソール" />
        </div>
      )}
    </Fold>
  );
}
