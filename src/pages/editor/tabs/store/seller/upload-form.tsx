import { useRef, useState } from 'preact/hooks';
import { withCommas } from '../../../../../rules/text.ts';
import { Button, Segments, TextField, TickBox } from '../../../ui/index.ts';
import { webAddress } from '../addresses.ts';
import { CreatorRow } from '../profile/creator-row.tsx';
import { SiteChips } from '../site-chips.tsx';
import { mine } from '../store-list.ts';
import { FileFields, PhotoField } from './file-fields.tsx';
import { filesComing } from './files.ts';
import { endFix, enter, isUploading, running, workForm } from './form.ts';
import { handIn } from './hand-in.ts';
import { MessageLine } from './message.tsx';
import { shareOf } from './own-works.ts';
import { PriceField, priceIn } from './price-field.tsx';

/** A work to be sold, or a better version of one. */
export function UploadForm() {
  const price = useRef<HTMLInputElement>(null);
  const { kind, pay, platforms, title, description, rights, terms, fix } = workForm.value;
  const { shop } = mine.value ?? {};
  const isLocked = fix?.isLocked ?? false;
  const isPaid = pay !== 'free';
  const send = () => {
    // A locked work goes at its own price, and nobody sees the field.
    const amount = isPaid && !isLocked ? priceIn(price) : Number(workForm.peek().price) || 0;
    return amount === null ? undefined : handIn(amount);
  };
  return (
    <div class="panel store-form">
      {shop && (
        <div class="field">
          <span class="field-label">作る人</span>
          <CreatorRow profile={shop} from="sell" />
        </div>
      )}
      {/* What is on its way stands in it. */}
      <fieldset disabled={isUploading.value}>
        {fix && (
          <header class="store-head">
            <h2>{fix.mode === 'replaces' ? `「${fix.title}」を直す` : `「${fix.title}」を直して出し直す`}</h2>
            <Button dense kind="quiet" onPress={endFix}>
              やめる
            </Button>
          </header>
        )}
        {!isLocked && (
          <Segments
            labelled
            label="種類"
            value={kind}
            options={[
              { value: 'overlay', label: 'オーバーレイ' },
              { value: 'game', label: 'ブラウザのゲーム' },
              { value: 'exe', label: 'PC のゲーム（exe）' },
            ]}
            onChange={(value) => enter({ kind: value })}
          />
        )}
        <TextField label="名前（40字まで）" maxLength={40} value={title} onChange={(text) => enter({ title: text })} />
        <TextField
          multiline
          label="説明（1000字まで）"
          maxLength={1000}
          value={description}
          onChange={(text) => enter({ description: text })}
        />
        {!isLocked && (
          <div class="field">
            <span class="field-label">値段</span>
            <Segments
              label="値段"
              value={pay}
              options={[
                { value: 'free', label: '無料' },
                { value: 'once', label: '有料（買い切り）' },
                { value: 'month', label: '有料（月額）' },
              ]}
              onChange={(value) => enter({ pay: value })}
            />
            {isPaid && (
              <div class="store-line">
                <PriceField
                  field={price}
                  value={workForm.value.price}
                  isMonthly={pay === 'month'}
                  onChange={(text) => enter({ price: text })}
                />
                <Share price={Number(workForm.value.price)} />
              </div>
            )}
            {pay === 'month' && (
              <p class="field-note">
                月額は毎月同じ日に払われ、買った人はいつでもやめられます（払った月の終わりまで使えます）。あとから値段を変えても、もう使っている人は前の値段のままです。
              </p>
            )}
          </div>
        )}
        <div class="field">
          <span class="field-label">配信先（使える所に印）</span>
          <SiteChips chosen={platforms} onChange={(chosen) => enter({ platforms: chosen })} />
        </div>
        <PhotoField />
        <FileFields />
        <Guide />
        <TickBox
          on={rights}
          label="自分で作った物か、使ってよいと許しをもらった物です"
          onChange={(on) => enter({ rights: on })}
        />
        <TickBox on={terms} label="クリエイター規約のとおりに出します" onChange={(on) => enter({ terms: on })} />
      </fieldset>
      <div>
        <Button
          kind="main"
          busy={isUploading.value}
          disabled={(running.value !== null && !isUploading.value) || filesComing.value > 0}
          // Not until it has ended: the button says by itself what it does.
          onPress={send}
        >
          {isUploading.value ? 'アップロード中…' : fix ? '直した版をアップロード' : 'アップロード'}
        </Button>
      </div>
      <MessageLine />
    </div>
  );
}

/** What of the price the creator gets. */
function Share({ price }: { price: number }) {
  const [isOpen, setOpen] = useState(false);
  const { mine: own, us } = shareOf(price);
  return (
    <div>
      <Button dense kind="quiet" pressed={isOpen} onPress={() => setOpen(!isOpen)}>
        {`あなたの分 70%（${withCommas(own)}円）`}
      </Button>
      {isOpen && price > 0 && (
        <dl class="store-share">
          <dt>Plumivo 30%</dt>
          <dd>{`${withCommas(us)}円`}</dd>
          <dt>あなた 70%</dt>
          <dd>
            <strong>{`${withCommas(own)}円`}</strong>
          </dd>
        </dl>
      )}
    </div>
  );
}

const HINTS = {
  exe: 'PC のゲームは、起動する .exe を入れた zip にしてください。Plumivo がウイルスの検査と、別の箱の中で動かして確かめます。',
  other:
    'ブラウザの物は、zip のいちばん上に index.html を置いてください。cookie は使えません（保存は localStorage か IndexedDB）。',
};
const MONTHLY_HINT = ' 月額にするときは、zip に説明書 qvr-game.json も入れてください。';

/** How such a work is made. */
function Guide() {
  const { kind, pay } = workForm.value;
  const isProgram = kind === 'exe';
  return (
    <div class="field-note">
      <p>{isProgram ? HINTS.exe + (pay === 'month' ? MONTHLY_HINT : '') : HINTS.other}</p>
      <a href={webAddress(isProgram ? '/store-game-kit/' : '/store-kit/') ?? ''} target="_blank" rel="noreferrer">
        作り方を見る
      </a>
    </div>
  );
}
