import type { BattleRecord } from '../../../../../rules/editor/viewer-records.ts';
import { Badge, Empty, Segments, TextField } from '../../../ui/index.ts';
import { BATTLES_SINCE, hhmm, md, num } from '../formats.ts';
import { isNarrow } from '../narrow.ts';
import { Avatar, Handle, Missing } from '../parts.tsx';
import { BattleCard, ResultTag, Rival, RivalName, Score } from '../review/battle-card.tsx';
import { type Column, Table } from '../table.tsx';
import { battleResult, battleSearch, moreBattles, openedBattle, type ResultFilter } from './arrange.ts';
import { battlesCsv } from './csv.ts';
import { ListFrame } from './list-frame.tsx';
import { battleTotals } from './totals.ts';

const RESULTS: readonly { value: ResultFilter; label: string }[] = [
  { value: 'all', label: 'すべて' },
  { value: 'win', label: '勝ち' },
  { value: 'lose', label: '負け' },
];

const COLUMNS: readonly Column[] = [
  '日時',
  '相手',
  '結果',
  '点数（自分 − 相手）',
  '応援してくれた人（上位3人）',
  'グローブ',
].map((label) => ({ label }));

const found = (battles: readonly BattleRecord[]) => moreBattles(battles, battleResult.value, battleSearch.value);

export function BattlesView() {
  return (
    <ListFrame
      list="battles"
      totals={battleTotals}
      csvName="バトル"
      csv={({ battles }) => battlesCsv(found(battles))}
      tools={
        <>
          <Segments
            label="結果"
            value={battleResult.value}
            options={RESULTS}
            onChange={(result) => {
              battleResult.value = result;
              openedBattle.value = '';
            }}
          />
          <TextField
            bare
            search
            eager
            label="相手を探す"
            placeholder="相手の名前で探す"
            value={battleSearch.value}
            onChange={(text) => {
              battleSearch.value = text;
              openedBattle.value = '';
            }}
          />
        </>
      }
    >
      {({ battles }) => <Battles battles={battles} />}
    </ListFrame>
  );
}

function Battles({ battles }: { battles: readonly BattleRecord[] }) {
  const rows = found(battles);
  if (rows.length === 0) {
    const none = `この期間のバトルの記録はありません（${BATTLES_SINCE} から記録しています）。`;
    return <Empty icon="swords" text={battles.length ? '見つかりませんでした。' : none} />;
  }
  if (isNarrow.value) {
    return (
      <ol class="vw-cards">
        {rows.map((battle) => (
          <Card key={battle.id} battle={battle} />
        ))}
      </ol>
    );
  }
  return (
    <Table columns={COLUMNS}>
      {rows.map((battle) => (
        <Row key={battle.id} battle={battle} />
      ))}
    </Table>
  );
}

const isOpen = ({ id }: BattleRecord) => openedBattle.value === String(id);

function toggle(battle: BattleRecord) {
  openedBattle.value = isOpen(battle) ? '' : String(battle.id);
}

function Row({ battle }: { battle: BattleRecord }) {
  const { day, endMs, oppHandle, result, gloves, oppGloves } = battle;
  return (
    <>
      <tr class={isOpen(battle) ? 'vw-row vw-open' : 'vw-row'} data-presses="one" onClick={() => toggle(battle)}>
        <td>
          {md(day)}
          <small class="vw-below">{hhmm(endMs)}</small>
        </td>
        <td>
          <div class="vw-person">
            <Rival battle={battle} />
            <button type="button" class="vw-name" aria-expanded={isOpen(battle)}>
              <RivalName battle={battle} />
            </button>
            <Handle uniqueId={oppHandle} />
          </div>
        </td>
        <td>
          <ResultTag result={result} />
        </td>
        <td>
          <Score battle={battle} />
        </td>
        <td>{battle.fans.length ? <Fans battle={battle} /> : <Missing />}</td>
        <td>{gloves || oppGloves ? `自分 ${num(gloves)}・相手 ${num(oppGloves)}` : <Missing />}</td>
      </tr>
      {isOpen(battle) && (
        <tr class="vw-detail">
          <td colSpan={COLUMNS.length}>
            <BattleCard battle={battle} />
          </td>
        </tr>
      )}
    </>
  );
}

function Fans({ battle: { fans } }: { battle: BattleRecord }) {
  return (
    <span class="vw-fans-short">
      {fans.slice(0, 3).map(({ id, name, avatar }) => (
        <Avatar key={id || name} person={{ nickname: name, avatarUrl: avatar, platform: 'tiktok' }} />
      ))}
      <span data-no-i18n>{fans[0]?.name}</span>
      {fans.length > 1 && <span>{` ほか${fans.length - 1}人`}</span>}
    </span>
  );
}

function Card({ battle }: { battle: BattleRecord }) {
  const { day, endMs, result, fans, gloves, oppGloves } = battle;
  return (
    <li>
      <button type="button" class="vw-card" aria-expanded={isOpen(battle)} onClick={() => toggle(battle)}>
        <span class="vw-card-line">
          <Rival battle={battle} />
          <span class="vw-vs">vs</span>
          <RivalName battle={battle} />
          <small>{`${md(day)} ${hhmm(endMs)}`}</small>
          <ResultTag result={result} />
        </span>
        <span class="vw-card-line">
          <b class="vw-big">
            <Score battle={battle} />
          </b>
          {(gloves > 0 || oppGloves > 0) && <Badge>{`グローブ ${num(gloves)}・${num(oppGloves)}`}</Badge>}
        </span>
        <span class="vw-card-line">
          {fans.length ? <Fans battle={battle} /> : '応援の記録なし'}
          <span class="vw-card-end">{isOpen(battle) ? '閉じる ▲' : '詳しく ▼'}</span>
        </span>
      </button>
      {isOpen(battle) && <BattleCard battle={battle} />}
    </li>
  );
}
