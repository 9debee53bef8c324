/*
 * Draws the form for a new account and, below it, one card per account with its live connection
 * and its rules. The components hold no account data of their own: they read it from the accounts
 * store, liveOf and secondsLeft, and pass presses to the functions beside those. Only the form
 * keeps local state. A rule's operations carry the username along, because the rule alone is
 * handed down without its account.
 */
import { useState } from 'preact/hooks';
import { textOf } from '../../../rules/text.ts';
import { asList, numberOr } from '../../../rules/values.ts';
import { knownGifts } from '../../editor/rules/gifts/gift-list.ts';
import { Badge, Button, Empty, Lamp, Panel, TextField } from '../../editor/ui/index.ts';
import { PushedRule } from '../rules/pushed-rule.tsx';
import { FilteredRules } from '../rules/rule-list.tsx';
import {
  type Account,
  type AccountRule,
  accounts,
  createAccount,
  deleteAccount,
  liveOf,
  toggleLive,
} from './accounts.ts';
import { openRuleOf } from './rule-editing.ts';
import { arrangeRules, copyRule, deleteRule, secondsLeft, toggleRun } from './rule-operations.ts';

/**
 * The username is the key, so a card stays tied to its account when others are added or removed
 * above it.
 */
export function AccountsView() {
  const { value: all } = accounts;
  return (
    <>
      <NewAccount />
      <h1 class="admin-title">配信者一覧</h1>
      {all.length === 0 && <Empty icon="users" text="配信者がいません。上のフォームから作成してください。" />}
      {all.map((account) => (
        <AccountCard key={account.username} account={account} />
      ))}
    </>
  );
}

function NewAccount() {
  const [name, setName] = useState('');
  const [password, setPassword] = useState('');
  const [failure, setFailure] = useState<string | null>(null);
  const create = async () => {
    const loginName = name.trim();
    // createAccount answers with a reason or with nothing. The name is trimmed before the test, so
    // one made of spaces counts as missing; the password is sent exactly as typed.
    const why =
      loginName && password ? await createAccount(loginName, password) : '必須項目（*）をすべて入力してください';
    // Set on success too, which clears the message of an earlier try. After a failure the fields
    // keep their text, so it can be corrected.
    setFailure(why);
    if (why) return;
    setName('');
    setPassword('');
  };
  return (
    <Panel title="配信者アカウント作成">
      <div class="admin-row">
        <TextField label="ログイン名 *" placeholder="例: streamer1" value={name} onChange={setName} />
        <TextField secret label="パスワード *" placeholder="パスワード" value={password} onChange={setPassword} />
        <Button icon="plus" onPress={create}>
          作成
        </Button>
      </div>
      {failure && (
        <p class="panel-bad" role="alert">
          {failure}
        </p>
      )}
    </Panel>
  );
}

function AccountCard({ account }: { account: Account }) {
  // An account without a streamerAccountId gets no delete button, since deleteAccount needs that
  // id.
  const { username, tiktokId, minecraftUsername, streamerAccountId, actions } = account;
  // isOn goes before awaited. While a connection is awaited the lamp is 'pending' and the button
  // says 接続中...; while an account that is on awaits something, the lamp stays 'active' and the
  // button keeps 切断, but busy.
  const { isOn, awaited } = liveOf(username);
  const status = isOn ? '接続中' : '未接続';
  return (
    <section class="admin-account" aria-label={username}>
      <header class="admin-facts">
        <h2>{username}</h2>
        {tiktokId ? `@${tiktokId}` : <Badge kind="quiet">TikTok未設定</Badge>}
        {minecraftUsername && <Badge icon="hammer">{minecraftUsername}</Badge>}
        <Lamp is={isOn ? 'active' : awaited ? 'pending' : 'idle'} word={status} />
        {status}
        <Button kind={isOn ? 'normal' : 'main'} busy={Boolean(awaited)} onPress={() => toggleLive(username)}>
          {isOn ? '切断' : awaited ? '接続中...' : '接続'}
        </Button>
        {streamerAccountId && (
          <Button kind="danger" dense onPress={() => deleteAccount(streamerAccountId, username)}>
            削除
          </Button>
        )}
      </header>
      <FilteredRules
        rules={actions}
        onMove={(rules) => arrangeRules(username, rules)}
        onAdd={() => openRuleOf(username, null)}
      >
        {(rule) => <Rule username={username} rule={rule} />}
      </FilteredRules>
    </section>
  );
}

function Rule({ username, rule }: { username: string; rule: AccountRule }) {
  // With 5 seconds left the rule shows '5s'. A 0 or a missing value is passed on as it is, without
  // the unit.
  const seconds = secondsLeft(rule.id);
  return (
    <PushedRule
      rule={rule}
      gifts={knownGifts.value}
      roulettes={<Facts rule={rule} />}
      waiting={seconds && `${seconds}s`}
      operations={{
        // Passing the rule opens that one; the card's own add button passes null instead.
        edit: () => openRuleOf(username, rule),
        run: () => toggleRun(username, rule),
        copy: () => copyRule(username, rule),
        remove: () => deleteRule(username, rule),
      }}
    />
  );
}

/** What it is multiplied by, and what it does. */
function Facts({ rule: { multiplier, commands } }: { rule: AccountRule }) {
  // The factors 1 and 0 get no badge, while 3 shows 倍率3.
  const factor = numberOr(multiplier, 1);
  // Only the first command is written out, after the count of all: three commands give 3コマンド and
  // the text of the first. For an empty list, '' stands in for the missing one.
  const all = asList(commands);
  return (
    <>
      {factor !== 1 && factor !== 0 && <Badge kind="quiet">{`倍率${factor}`}</Badge>}
      <span class="admin-command">{`${all.length}コマンド ${textOf(all[0] ?? '')}`}</span>
    </>
  );
}
