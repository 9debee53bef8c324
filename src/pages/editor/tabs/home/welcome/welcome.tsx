import { useEffect, useState } from 'preact/hooks';
import { themeNow } from '../../../../overlays/themes/now.ts';
import { place } from '../../../frame/place.ts';
import { siteHref } from '../../../frame/site-page.ts';
import { setTopTab, topTab } from '../../../frame/tabs.ts';
import { setOvCat } from '../../../overlay/overlay-cards/index.ts';
import { games, gamesState, popularity } from '../../../sets/games/index.ts';
import { Button, Guarded, JA_VIEWER } from '../../../ui/index.ts';
import { openInquiry } from '../../help/index.ts';
import { news } from '../news/news.ts';
import { homeNext } from '../next-step.ts';
import { Carousel } from '../pickup/carousel.tsx';
import { homePickOpen } from '../pickup/open-way.ts';
import { homePickup, type Slide } from '../pickup/pickup.ts';
import { NewRow, PopularRows } from '../pickup/rows.tsx';
import { setHomeView } from '../views.ts';
import { VoteCard } from '../votes/vote-card.tsx';
import { isVoting, rvLoad, rvVote, voteError, votes, votesState } from '../votes/votes.ts';
import { Faq } from './faq.tsx';
import { Hero } from './hero.tsx';
import { NewestNews } from './newest-news.tsx';
import { NextStepCard } from './next-step-card.tsx';

const HOME_NEWS_N = 3;
const REREAD_MS = 60_000;
/** What comes later is simply there. */
const ENTER_MS = 1200;

/** What the home tab begins with: the next step for a newcomer, and what is new for whoever knows the way. */
export function Welcome() {
  const [isEntering, setEntering] = useState(true);
  useEffect(() => {
    setTimeout(() => setEntering(false), ENTER_MS);
    const timer = setInterval(() => {
      if (topTab.peek()?.name === 'home' && document.visibilityState === 'visible') void rvLoad();
    }, REREAD_MS);
    return () => clearInterval(timer);
  }, []);
  return (
    <div class={`welcome ${isEntering ? 'welcome-entering' : ''}`}>
      <Hero />
      <Guarded name="つぎにやること">
        <Next />
      </Guarded>
      <Guarded name="ピックアップ">
        <Discoveries />
      </Guarded>
      <Faq />
      <NewestNews items={news.value.slice(0, HOME_NEWS_N)} onOpen={() => setHomeView('updates')} />
      <TryIt />
    </div>
  );
}

function Next() {
  const next = homeNext();
  return next && <NextStepCard {...next} />;
}

function Discoveries() {
  const cards = games.value?.filter(({ preview }) => !preview) ?? null;
  const isComing = !cards && gamesState.value.is !== 'failed';
  const slides = cards
    ? homePickup({
        cards,
        popularity: popularity.value,
        isJapanese: JA_VIEWER(),
        now: themeNow(),
      })
    : [];
  return (
    <>
      <Pickup slides={slides} isComing={isComing} />
      <NewRow slides={slides} isComing={isComing} />
      <PopularRows cards={cards ?? []} isComing={isComing} />
    </>
  );
}

/** What is still being read has its place already, so that nothing moves when it comes. */
function Pickup({ slides, isComing }: { slides: readonly Slide[]; isComing: boolean }) {
  const vote = votes.value;
  const card = vote && (
    <VoteCard
      vote={vote}
      isVoting={isVoting.value}
      error={voteError.value}
      onVote={rvVote}
      onRequest={() => openInquiry('req')}
    />
  );
  if (slides.length === 0 && !isComing) return card;
  return (
    <section class="welcome-part">
      <h2>ピックアップ</h2>
      <div class="home-pickup">
        {isComing ? <div class="carousel" /> : <Carousel slides={slides} onOpen={({ way }) => homePickOpen(way)} />}
        {card ?? (votesState.value.is !== 'failed' && <div class="vote" />)}
      </div>
    </section>
  );
}

/** At the member site the program is what comes next. Apps for phones may not offer it. */
const OFFERS_PROGRAM = !place.inProgram && !place.inPhoneApp;

function TryIt() {
  if (OFFERS_PROGRAM) {
    return (
      <section class="try-it">
        <div>
          <h2>アプリで始めよう</h2>
          <p>無料でダウンロードして、すぐに始められます。</p>
        </div>
        <a class="button button-normal" href={siteHref('/download')}>
          無料ダウンロード
        </a>
      </section>
    );
  }
  return (
    <section class="try-it">
      <div>
        <h2>まずは触ってみる</h2>
        <p>カードの「テスト送信」で、演出の見え方をすぐ確認できます。</p>
      </div>
      <Button
        onPress={() => {
          setOvCat('gift');
          setTopTab('overlay');
        }}
      >
        触ってみる
      </Button>
    </section>
  );
}
