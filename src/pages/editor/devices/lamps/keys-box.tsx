import { useEffect, useState } from 'preact/hooks';
import type { SwitchbotDevice } from '../../../../rules/devices/device-records.ts';
import { AccountBox, editedBox } from '../../account/index.ts';
import { Button, Icon, TextField } from '../../ui/index.ts';
import { askDevices, clearKeys, keys, saveKeys } from './keys.ts';
import { readSwitchbot } from './switchbot.ts';

const NAMES = { token: 'SwitchBot APIトークン', secret: 'SwitchBot 秘密鍵' };
export const BOX = 'switchbot';
const NOTHING = { token: '', secret: '' };

/** In the account panel. */
export function KeysBox() {
  const [typed, setTyped] = useState(NOTHING);
  useEffect(() => {
    void keys.read();
  }, []);
  const { hasToken, hasSecret } = keys.value.value ?? {};
  const stored = { token: hasToken, secret: hasSecret };

  const close = () => {
    // They don't stay where somebody could read them.
    setTyped(NOTHING);
    editedBox.value = null;
  };
  const finish = async (work: Promise<boolean>) => {
    if (!(await work)) return;
    close();
    readSwitchbot();
  };
  const field = (name: keyof typeof NAMES) => (
    <TextField
      secret
      startsFocused={name === 'token'}
      label={NAMES[name]}
      placeholder={stored[name] ? '設定済み（変える時だけ入力）' : '未設定'}
      value={typed[name]}
      onChange={(text) => setTyped((now) => ({ ...now, [name]: text }))}
    />
  );
  const wordOf = (isStored?: boolean) => isStored && <span class="account-good">設定済み</span>;
  return (
    <AccountBox
      name={BOX}
      title="SwitchBot（部屋の機器を動かす）"
      editLabel="トークンを設定"
      values={[
        [NAMES.token, wordOf(hasToken) || ''],
        [NAMES.secret, wordOf(hasSecret) || ''],
      ]}
      fields={
        <>
          {field('token')}
          {field('secret')}
        </>
      }
      onSave={() => finish(saveKeys(typed))}
      onCancel={close}
      more={
        <Button kind="danger" onPress={() => finish(clearKeys())}>
          クリア
        </Button>
      }
    >
      {editedBox.value !== BOX && <DeviceCheck />}
    </AccountBox>
  );
}

function DeviceCheck() {
  const [found, setFound] = useState<readonly SwitchbotDevice[] | string | null>(null);
  const [isAsking, setAsking] = useState(false);
  const look = async () => {
    setAsking(true);
    setFound(await askDevices());
    setAsking(false);
  };
  return (
    <>
      <div>
        <Button dense busy={isAsking} onPress={look}>
          {isAsking ? '取得中...' : 'ボット一覧を取得'}
        </Button>
      </div>
      {typeof found === 'string' && (
        <p class="account-bad" role="alert">
          <Icon name="warn" />
          {found}
        </p>
      )}
      {found?.length === 0 && <p>機器が見つかりませんでした</p>}
      {typeof found === 'object' && found && (
        <ul class="lamps-found">
          {found.map(({ deviceId, deviceName, deviceType }) => (
            <li key={deviceId}>
              {deviceName ? <span data-no-i18n>{deviceName}</span> : '(名称なし)'}
              <small data-no-i18n>{` (${deviceType || '?'})`}</small>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
