import type { Creator, SellerData } from '../../../../../rules/editor/store-records.ts';
import { Button, Icon, TickBox } from '../../../ui/index.ts';
import { openOutside } from '../addresses.ts';
import { BackButton, ErrorBox } from '../parts.tsx';
import { openProfile } from '../profile/profile.ts';
import { mine } from '../store-list.ts';
import { agree, agrees } from './creator.ts';
import { running } from './form.ts';
import { MessageLine } from './message.tsx';
import { MineState } from './mine-state.tsx';
import { PayeeCard, PayeeFields } from './payee.tsx';
import { SalesCard } from './sales.tsx';
import { UploadForm } from './upload-form.tsx';
import { WorkList } from './work-list.tsx';

/** Selling one's own works. */
export function SellView() {
  return (
    <>
      <BackButton to="list" />
      <header class="store-head">
        <Icon name="box" />
        <h1>作品を出す</h1>
        <span>アップロードすると自動で検査し、Plumivo が中身を確かめてから並びます</span>
      </header>
      {mine.value ? <Seller data={mine.value} /> : <MineState />}
    </>
  );
}

function Seller({ data: { signedIn, shop, works, creator } }: { data: SellerData }) {
  const isAgreed = creator?.state === 'approved';
  if (!signedIn) return <p>ログインすると作品を出せます</p>;
  if (creator?.state === 'revoked') {
    return <ErrorBox text="現在このアカウントではご利用いただけません。お心当たりがない場合はお問い合わせください。" />;
  }
  if (isAgreed && !shop) {
    return (
      <section class="panel">
        <h2>はじめに、作る人のプロフィール</h2>
        <div>
          <Button kind="main" onPress={() => openProfile('sell')}>
            プロフィールを作る
          </Button>
        </div>
      </section>
    );
  }
  return (
    <>
      <Steps isAgreed={isAgreed} />
      <div class="store-sell">
        {isAgreed ? <UploadForm /> : <AgreeForm creator={creator ?? null} />}
        {isAgreed ? (
          <aside>
            <header class="store-head">
              <h2>出した作品</h2>
              <span>{`${works.length}件`}</span>
            </header>
            <WorkList works={works} />
            {creator?.balance && (
              <>
                <h2>売上</h2>
                <SalesCard balance={creator.balance} />
              </>
            )}
            <h2>受け取り先</h2>
            <PayeeCard />
          </aside>
        ) : (
          <aside>
            <h2>あとでできること</h2>
            <div class="store-card">
              <p>受け取り先はあとから変えられます。</p>
              <small>作品の名前・値段・説明は、アップロードの画面で1本ずつ決めます。</small>
            </div>
          </aside>
        )}
      </div>
    </>
  );
}

function Steps({ isAgreed }: { isAgreed: boolean }) {
  const steps = [
    { text: 'クリエイター規約に同意', note: isAgreed ? '済み' : 'この画面・はじめの1回' },
    { text: '作品をアップロード', note: isAgreed ? 'この画面' : '' },
    { text: '自動の検査', note: '数秒' },
    { text: 'Plumivo の審査', note: '通れば公開' },
  ];
  const current = isAgreed ? 1 : 0;
  return (
    <ol class="store-steps">
      {steps.map(({ text, note }, index) => (
        <li key={text} aria-current={index === current ? 'step' : undefined}>
          <b>{index < current ? '✓' : index + 1}</b>
          <span>{text}</span>
          {note && <small>{note}</small>}
        </li>
      ))}
    </ol>
  );
}

function AgreeForm({ creator }: { creator: Creator | null }) {
  return (
    <div class="panel store-form">
      <p>あなたが作った作品を、配信者に販売できます。代金の 70% があなたの分です。</p>
      <div class="field">
        <span class="field-label">クリエイター規約</span>
        {/* biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/noStaticElementInteractions: its links have their own keys. */}
        <div
          class="store-terms"
          // biome-ignore lint/security/noDangerouslySetInnerHtml: the maker's own terms.
          dangerouslySetInnerHTML={{ __html: creator?.termsHtml ?? '' }}
          onClick={(event) => {
            const address = (event.target as Element).closest('a')?.getAttribute('href');
            if (!address) return;
            // The link must not replace the editor.
            event.preventDefault();
            openOutside(address);
          }}
        />
      </div>
      <PayeeFields />
      <TickBox
        on={agrees.value}
        label="クリエイター規約に同意します"
        onChange={(on) => {
          agrees.value = on;
        }}
      />
      <div>
        <Button kind="main" disabled={running.value !== null} onPress={agree}>
          同意してアップロードへ
        </Button>
      </div>
      <MessageLine />
    </div>
  );
}
