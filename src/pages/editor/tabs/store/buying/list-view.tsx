import type { StoreWork } from '../../../../../rules/editor/store-records.ts';
import { Button, Empty, Icon, Segments, Select, TextField } from '../../../ui/index.ts';
import { Description } from '../description.tsx';
import { CreatorIcon, CreatorLinks, ErrorBox, PlainBy, SiteLogos, WorkPicture } from '../parts.tsx';
import { narrow, showView, sort, wanted } from '../place.ts';
import { CreatorRow } from '../profile/creator-row.tsx';
import { SiteChips } from '../site-chips.tsx';
import { mine, storeList } from '../store-list.ts';
import { ALL, findWorks, isNarrowed, mostUsedOf, priceText, SORTS } from '../works.ts';
import { failure } from './getting.ts';
import { Tile } from './tile.tsx';
import { UsePanel } from './use-panel.tsx';

/** All that the store has, or what is looked for. */
export function ListView() {
  const { works } = storeList.value;
  const mostUsed = mostUsedOf(works);
  const found = findWorks(works, wanted.value, sort.value);
  const isPart = isNarrowed(wanted.value);
  return (
    <>
      <div class="store-hero">
        <div>
          <header class="store-head">
            <Icon name="bag" />
            <h1>ストア</h1>
          </header>
          <p>ほかの配信者・会社が作ったオーバーレイとゲーム。</p>
          <TextField
            bare
            search
            eager
            label="ストアを探す"
            placeholder="ストアを探す（例：花火・レース・おみくじ）"
            value={wanted.value.words}
            onChange={(words) => narrow({ words })}
          />
        </div>
        <SellBox />
      </div>
      <Filters />
      <ErrorBox text={failure.value} />
      {!isPart && mostUsed.length > 0 && <Picks works={mostUsed} />}
      <CreatorStrip />
      <UsePanel at="list" />
      <header class="store-head">
        <h2>{isPart ? '絞り込んだ結果' : 'すべての作品'}</h2>
        <span>{`${found.length}件・${SORTS[sort.value].label}`}</span>
        {isPart && (
          <Button dense onPress={() => narrow(ALL)}>
            条件を消す
          </Button>
        )}
      </header>
      {found.length === 0 && (
        <Empty
          icon="search"
          text={works.length > 0 ? '条件に合う作品はありません' : 'まだ作品はありません。最初の1本を出してみませんか？'}
        />
      )}
      <div class="store-tiles">
        {found.map((work) => (
          <Tile key={work.id} work={work} at="list" isMostUsed={mostUsed.includes(work)} />
        ))}
      </div>
      <div class="panel store-bar">
        <Icon name="box" />
        <div>
          <strong>あなたの作品もここに並べられます</strong>
          <p>① ファイルをアップロード → ② 自動で検査 → ③ 審査に通れば公開。値段は無料か100円から（買い切りか月額）。</p>
        </div>
        <Button onPress={() => showView('sell')}>作品を出す →</Button>
      </div>
    </>
  );
}

function SellBox() {
  const { signedIn = false, works = [], shop } = mine.value ?? {};
  const waiting = works.filter(({ status }) => status === 'waiting').length;
  return (
    <aside class="panel">
      <strong>作品を出したい人へ</strong>
      <p>配信者でも会社でも、同じ窓口・同じ条件。アップロードしたら自動で検査して、審査に通れば並びます。</p>
      <div class="store-buttons">
        <Button icon="plus" onPress={() => showView('sell')}>
          作品を出す
        </Button>
        {signedIn && (
          <small>{waiting ? `出した作品 ${works.length}・審査待ち ${waiting}` : `出した作品 ${works.length}`}</small>
        )}
        {shop && <CreatorRow profile={shop} from="list" />}
      </div>
    </aside>
  );
}

function Filters() {
  const { kind, sites, run, price } = wanted.value;
  return (
    <div class="store-filters">
      <Segments
        labelled
        label="種類"
        value={kind}
        options={[
          { value: 'all', label: 'すべて' },
          { value: 'overlay', label: 'オーバーレイ' },
          { value: 'game', label: 'ゲーム' },
        ]}
        // Overlays run in the browser, all of them.
        onChange={(value) => narrow(value === 'overlay' ? { kind: value, run: 'all' } : { kind: value })}
      />
      <div class="field">
        <span class="field-label">配信先</span>
        <SiteChips chosen={sites} onChange={(chosen) => narrow({ sites: chosen })} />
      </div>
      {kind !== 'overlay' && (
        <Segments
          labelled
          label="動く場所"
          value={run}
          options={[
            { value: 'all', label: 'どこでも' },
            { value: 'web', label: 'ブラウザ' },
            { value: 'pc', label: 'PC（exe）' },
          ]}
          onChange={(value) => narrow({ run: value })}
        />
      )}
      <Segments
        labelled
        label="値段"
        value={price}
        options={[
          { value: 'all', label: 'すべて' },
          { value: 'free', label: '無料' },
          { value: 'paid', label: '有料' },
        ]}
        onChange={(value) => narrow({ price: value })}
      />
      <Select
        label="並び順"
        value={sort.value}
        options={(Object.keys(SORTS) as (keyof typeof SORTS)[]).map((key) => ({ value: key, label: SORTS[key].label }))}
        onChange={(value) => {
          sort.value = value;
        }}
      />
    </div>
  );
}

function Picks({ works }: { works: readonly StoreWork[] }) {
  return (
    <section>
      <header class="store-head">
        <h2>今週のおすすめ</h2>
        <span>使っている人が多い物</span>
      </header>
      <div class="store-picks">
        {works.map((work) => (
          <article key={work.id} class="store-tile">
            <WorkPicture {...work} />
            <h3 data-no-i18n>{work.title}</h3>
            {work.description && <Description text={work.description} />}
            <div class="store-line">
              <PlainBy by={work.by} />
              <SiteLogos sites={work.platforms} />
              <strong>{priceText(work)}</strong>
            </div>
          </article>
        ))}
      </div>
    </section>
  );
}

/** Whose works alone are shown. */
function CreatorStrip() {
  const { works, shops } = storeList.value;
  const { shop } = wanted.value;
  if (!shop) return null;
  const first = works.find((work) => work.shop === shop);
  const profile = shops[shop] ?? (first && { name: first.by ?? '', logo: first.logo });
  if (!profile) return null;
  const { name, logo, bio, links } = { bio: '', links: {}, ...profile };
  return (
    <section class="panel store-creator">
      <CreatorIcon logo={logo} name={name} />
      <div>
        <strong data-no-i18n>{name}</strong>
        {bio && <Description text={bio} />}
      </div>
      <CreatorLinks links={links} />
    </section>
  );
}
