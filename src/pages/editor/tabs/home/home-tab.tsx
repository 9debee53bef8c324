import { boot, siteOrigin } from '../../boot.ts';
import { siteHref } from '../../frame/site-page.ts';
import { Button, Guarded, Icon, JA_VIEWER, ListLink, ListRow, NewsDot } from '../../ui/index.ts';
import { type HomeView, homeView, homeViews, setHomeView } from './views.ts';
import { Welcome } from './welcome/welcome.tsx';

export function HomeTab() {
  const shown = homeView.value;
  return (
    <div class="home-tab">
      <SideList shown={shown} />
      {/* It stays, for its previews would load anew. */}
      <div hidden={shown !== null}>
        <Welcome />
      </div>
      {shown && <SideView key={shown.name} {...shown} />}
    </div>
  );
}

function SideList({ shown }: { shown: HomeView | null }) {
  // The last place is a way out, but where the page has it itself.
  const partner = homeViews.value.find(({ name }) => name === 'partner');
  const row = ({ name, label, icon, news }: HomeView) => (
    <ListRow key={name} icon={icon} current={name === shown?.name} onPress={() => setHomeView(name)}>
      {label}
      {news?.value && <NewsDot text={news.value} />}
    </ListRow>
  );
  return (
    <nav class="home-side">
      <ListRow icon="star" current={!shown} onPress={() => setHomeView('')}>
        ようこそ
      </ListRow>
      {homeViews.value.filter((view) => view !== partner).map(row)}
      <hr />
      <ListLink icon="help" href={siteHref('/guide/')}>
        使い方ガイド
      </ListLink>
      <ListLink icon="bulb" href={siteHref('/media/')}>
        配信のヒント
      </ListLink>
      <ListLink icon="gift" href={siteHref('/gifts/tiktok')}>
        ギフト一覧
      </ListLink>
      {partner && row(partner)}
      {!partner && boot.STUDIO_PARTNER && (JA_VIEWER() || !boot.STUDIO_PARTNER_ENTRY) && (
        <ListLink icon="users" href={`${siteOrigin()}/partner/status`}>
          パートナー
        </ListLink>
      )}
    </nav>
  );
}

function SideView({ label, icon, text, view: View }: HomeView) {
  return (
    <section class="home-view">
      <Button kind="quiet" onPress={() => setHomeView('')}>
        ← ようこそに戻る
      </Button>
      <h1>
        <Icon name={icon} />
        {label}
      </h1>
      <p>{text}</p>
      <Guarded name={label}>
        <View />
      </Guarded>
    </section>
  );
}
