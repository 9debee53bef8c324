import type { ComponentChildren } from 'preact';
import type { CreatorProfile, SellerData } from '../../../../rules/editor/store-records.ts';
import {
  CreatorIcon,
  CreatorLinks,
  mine,
  mineState,
  openedFrom,
  openStore,
  ProfileForm,
} from '../../tabs/store/index.ts';
import { Badge, Button, Icon, keyedText, Reading } from '../../ui/index.ts';
import { editProfile, isEditing, isKnown, membershipState } from './partner.ts';

export function PartnerView() {
  const seller = mineState.value.is === 'failed' ? null : mine.value;
  if (membershipState.value.is === 'failed') return <NotRead />;
  if (!isKnown() || (!seller && mineState.value.is !== 'failed')) return <Reading text="読み込んでいます…" />;
  return (
    <div class="partner">
      {seller?.canSell && <Profile shop={seller.shop ?? null} />}
      <Store seller={seller} />
    </div>
  );
}

function NotRead() {
  return (
    <p class="partner-failed" role="alert">
      <Icon name="unplugged" />
      読み込めませんでした。開き直してください
    </p>
  );
}

function Profile({ shop }: { shop: CreatorProfile | null }) {
  const isOpen = isEditing.value || !shop;
  return (
    <section class="panel">
      <header class="panel-head">
        <h3>プロフィール</h3>
        {!isOpen && <Button onPress={() => editProfile(true)}>変える</Button>}
      </header>
      {isOpen ? (
        <ProfileForm save={!shop && openedFrom.value === 'sell' ? '保存して作品を出す' : '保存'}>
          {shop && (
            <Button kind="quiet" onPress={() => editProfile(false)}>
              やめる
            </Button>
          )}
        </ProfileForm>
      ) : (
        <div class="partner-profile">
          <CreatorIcon logo={shop.logo} name={shop.name} />
          <div>
            <strong data-no-i18n>{shop.name}</strong>
            {shop.bio && <p data-no-i18n>{shop.bio}</p>}
            <p class="partner-links">
              <CreatorLinks {...shop} />
            </p>
          </div>
        </div>
      )}
    </section>
  );
}

/** How far the streamer is with selling. Null: that couldn't be read, and nothing is said in its place. */
function Store({ seller }: { seller: SellerData | null }) {
  const isStopped = seller?.creator?.state === 'revoked';
  return (
    <section class="panel partner-store">
      <div>
        <h3>作った物をストアに出す</h3>
        <p>
          自分で作ったゲームやオーバーレイを、ほかの配信者に使ってもらえます。有料にすると代金の 70% があなたの分です。
        </p>
      </div>
      {seller ? <State {...seller} /> : <NotRead />}
      {seller && !isStopped && (
        <Button kind="main" onPress={() => openStore('sell')}>
          作品を出す →
        </Button>
      )}
    </section>
  );
}

function State({ creator, works }: SellerData) {
  if (creator?.state === 'revoked') {
    return (
      <dl>
        <Fact label="いまの状態">作品を出すのを止めています</Fact>
      </dl>
    );
  }
  if (creator?.state !== 'approved') {
    return (
      <dl>
        <Fact label="はじめに">クリエイター規約に同意</Fact>
      </dl>
    );
  }
  const waiting = works.filter(({ status }) => status === 'waiting').length;
  const { residence, paypalEmail, payout } = creator;
  return (
    <dl>
      <Fact label="出した作品">
        {`${works.length}件`}
        {waiting > 0 && <Badge kind="amber">{`審査待ち ${waiting}`}</Badge>}
      </Fact>
      <Fact label="受け取り口座">
        {residence === 'abroad' ? (
          paypalEmail ? (
            <span data-no-i18n>{`PayPal（${paypalEmail}）`}</span>
          ) : (
            'PayPal（未登録）'
          )
        ) : (
          payout?.label || keyedText('（受け取り口座が）未登録', '未登録')
        )}
      </Fact>
    </dl>
  );
}

function Fact({ label, children }: { label: string; children: ComponentChildren }) {
  return (
    <>
      <dt>{label}</dt>
      <dd>{children}</dd>
    </>
  );
}
