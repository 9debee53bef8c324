import { useState } from 'preact/hooks';
import type { ListedPlugin } from '../../../../rules/devices/game-server.ts';
import { Badge, Button, chooseFile, Icon, TX } from '../../ui/index.ts';
import { addPlugin, ownPlugins, removePlugin, said } from './own-plugins.ts';

export function PluginList() {
  const list = ownPlugins.value.value;
  if (!list) return null;
  const { plugins, mcVersion } = list;
  const fresh = plugins.filter(({ isNew, bad }) => isNew && !bad);
  return (
    <>
      <AddPlugin />
      {plugins.length > 0 && <h4>自分で入れた物</h4>}
      {plugins.map((plugin) => (
        <PluginRow key={plugin.file} plugin={plugin} />
      ))}
      {fresh.length > 0 && (
        <p class="game-said">{`${fresh.map(({ name }) => name).join(TX('・'))} はサーバーを止めて起動し直すと動きます。`}</p>
      )}
      {plugins
        .filter(({ bad }) => bad)
        .map(({ file, name }) => (
          <p key={file} class="game-said game-said-bad">
            {`${name} は読み込めませんでした（このマイクラの版に合っていない可能性）。外してから起動し直してください。`}
          </p>
        ))}
      <p class={said.value ? `game-said game-said-${said.value.kind}` : undefined} role="status">
        {said.value?.text}
      </p>
      <p class="game-note">※プラグインは次にサーバーを起動したときから動きます。</p>
      <p class="game-note">{`※Paper ${mcVersion} に対応した .jar を入れてください。`}</p>
    </>
  );
}

function AddPlugin() {
  const [isAdding, setAdding] = useState(false);
  const add = async () => {
    const jar = await chooseFile('.jar');
    if (!jar) return;
    setAdding(true);
    await addPlugin(jar);
    setAdding(false);
  };
  return (
    <Button icon="plus" busy={isAdding} onPress={add}>
      {isAdding ? '入れています…' : '.jar を選ぶ'}
    </Button>
  );
}

function PluginRow({ plugin: { file, name, version, isNew, bad } }: { plugin: ListedPlugin }) {
  return (
    <div class="game-plugin">
      {bad && <Unloaded />}
      <p>
        <span data-no-i18n>{name}</span>
        {version && <small>{version}</small>}
      </p>
      {isNew && !bad && <Badge>NEW</Badge>}
      <Button dense kind="quiet" onPress={() => removePlugin(file)}>
        外す
      </Button>
    </div>
  );
}

/** A plugin that the server has started without. */
export function Unloaded() {
  return (
    <span class="game-unloaded">
      <Icon name="warn" />
    </span>
  );
}
