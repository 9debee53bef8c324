import type { Balance } from '../../../../../rules/editor/store-records.ts';
import { Button } from '../../../ui/index.ts';
import { mineState } from '../store-list.ts';
import { yen } from '../works.ts';
import { requestPayout } from './creator.ts';
import { running } from './form.ts';

/** What was sold, and when it is paid out. */
export function SalesCard({ balance }: { balance: Balance }) {
  const { ready, waiting, nextReadyAt, sending, canRequest, years = [] } = balance;
  // The site may send 0 for none.
  const [expireAt, autoAt] = [balance.expireAt || null, balance.autoAt || null];
  // The balance may be older than a payout whose answer got lost. It is read again by itself.
  const isOld = mineState.value.is === 'failed';
  return (
    <div class="store-card">
      <small>振り込める額</small>
      <strong class="store-amount">{yen(ready)}</strong>
      {ready > 0 && <p>{deductions(balance)}</p>}
      {waiting > 0 && (
        <p>{nextReadyAt ? `あと ${yen(waiting)}（${date(nextReadyAt)}から）` : `あと ${yen(waiting)}`}</p>
      )}
      {sending > 0 && <p>{`振り込み中 ${yen(sending)}`}</p>}
      {expireAt && <p class="store-warning">{`${date(expireAt)}に ${yen(ready)} が失効します`}</p>}
      {!expireAt && autoAt && <p>{`${date(autoAt)}に自動で振り込みます`}</p>}
      <div>
        <Button disabled={!canRequest || isOld || running.value !== null} onPress={requestPayout}>
          振り込む
        </Button>
      </div>
      {years.length > 0 && (
        <table>
          <thead>
            <tr>
              <th>年</th>
              <th>支払われた額（税抜き）</th>
              <th>源泉徴収</th>
            </tr>
          </thead>
          <tbody>
            {years.map(({ year, paid, tax }) => (
              <tr key={year}>
                <td>{year}</td>
                <td>{yen(paid)}</td>
                <td>{yen(tax)}</td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
    </div>
  );
}

function deductions({ fee, tax, get }: Balance): string {
  const taxText = tax > 0 ? `・源泉徴収 −${yen(tax)}` : '';
  return `手数料 ${yen(fee)}${taxText}・受け取る額 ${yen(get)}`;
}

/** "12月26日" */
function date(time: number): string {
  const day = new Date(time);
  return `${day.getMonth() + 1}月${day.getDate()}日`;
}
