import { useEffect } from 'preact/hooks';
import { PLATFORMS, type Platform } from '../../../../rules/platforms.ts';
import { channelOf, offeredSites, SITES } from '../../account/index.ts';
import { place } from '../../frame/place.ts';
import { isServerAway } from '../../frame/server-events.ts';
import { remember, remembered } from '../../saving/browser-storage.ts';
import { Button, Icon, Menu, TX, usePress } from '../../ui/index.ts';
import { askAndCut, connectEverything, doToggleService, live, stopConnecting } from './live.ts';
import { type ButtonState, buttonState, liveSites, returningSites } from './live-state.ts';

/** Sites with a channel at the last start. Until the names are read, the button is as wide as it will be. */
const READY = 'qvr-ready-sites';
const wasReady = (site: Platform) => remembered(READY)?.split(' ').includes(site) === true;

/** Whether the streamer is live, seen at one look and changed with one press. The gear leads to each site alone. */
export function ConnectControl() {
  const liveNow = liveSites(live.value);
  const isKnown = channelOf('tiktok') !== undefined;
  const ready: Platform[] = place.isGuest ? ['tiktok'] : offeredSites.filter(isKnown ? channelOf : wasReady);
  const readyNames = isKnown ? ready.join(' ') : null;
  useEffect(() => {
    if (readyNames !== null) remember(READY, readyNames);
  }, [readyNames]);
  // Without the program no gift arrives, whatever was read last. What the member site has live goes on without this page.
  const look =
    place.inProgram && isServerAway.value
      ? 'reading'
      : place.isGuest
        ? 'idle'
        : buttonState(live.value, isKnown ? ready : null);
  const main = MAIN_BUTTONS[look];
  const press = usePress(() => main?.press?.());
  return (
    <div class={`connect connect-${look}`} style={{ '--sites': ready.length }}>
      {main && (
        <button
          type="button"
          class="connect-main"
          title={place.isGuest ? 'ログインして TikTok につなぐ' : main.title}
          disabled={!main.press}
          onClick={press}
        >
          {look === 'connecting' && <span class="ring" />}
          {(look === 'live' || look === 'program') && <span class="connect-dot" />}
          {look !== 'connecting' && (
            <span class="connect-logos">
              {offeredSites
                .filter((site) => ready.includes(site) || liveNow.includes(site))
                .map((site) => (
                  <Logo key={site} site={site} isLive={look === 'live' ? liveNow.includes(site) : undefined} />
                ))}
            </span>
          )}
          {main.text}
          {look === 'connecting' && <span class="connect-stop">やめる</span>}
        </button>
      )}
      <Menu
        look={main ? 'icon' : 'quiet'}
        label="配信サイトを設定"
        button={
          <>
            <Icon name="gear" />
            {!main && '配信サイトを設定'}
          </>
        }
      >
        {(close) => (
          <ul class="connect-menu">
            {(place.isGuest ? PLATFORMS : offeredSites).map((site) => (
              <SiteRow key={site} site={site} close={close} />
            ))}
          </ul>
        )}
      </Menu>
    </div>
  );
}

interface MainButton {
  text: string;
  title?: string;
  press?(): unknown;
}

/** Without a site to connect there is only the gear. */
const MAIN_BUTTONS: Readonly<Record<ButtonState, MainButton | null>> = {
  reading: { text: '配信に接続' },
  unset: null,
  idle: { text: '配信に接続', press: connectEverything },
  connecting: { text: '接続中…', title: '押すとやめます', press: () => stopConnecting() },
  live: { text: '配信中', press: () => askAndCut('all') },
  program: {
    text: 'PCアプリで配信中',
    title: 'PCアプリで配信中（押すとこちらでつなぎ直せます）',
    press: () => doToggleService('tiktok'),
  },
};

function Logo({ site, isLive }: { site: Platform; isLive?: boolean | undefined }) {
  const { name, logo, colour } = SITES[site];
  const state = isLive === undefined ? '' : isLive ? '：配信中' : '：つないでいません';
  return (
    <span
      class={`connect-logo ${isLive === false ? 'connect-off' : ''}`}
      style={{ '--site': colour }}
      title={name + TX(state)}
    >
      <Icon name={logo} />
    </span>
  );
}

function SiteRow({ site, close }: { site: Platform; close(): void }) {
  const { connecting, queue } = live.value;
  const channel = place.isGuest ? '' : channelOf(site);
  const is = liveSites(live.value).includes(site)
    ? 'live'
    : connecting?.site === site || queue.includes(site) || returningSites(live.value).includes(site)
      ? 'connecting'
      : channel
        ? 'idle'
        : 'unset';
  const { icon, text, press } = ROWS[is];
  return (
    <li>
      <Logo site={site} />
      <span class="connect-name">
        {SITES[site].name}
        <small>
          {channel ? (
            <span data-no-i18n>{channel}</span>
          ) : place.isGuest ? (
            'ログインが必要です'
          ) : (
            'まだ登録していません'
          )}
        </small>
      </span>
      <Button
        dense
        icon={icon}
        onPress={() => {
          close();
          return press(site);
        }}
      >
        {text}
      </Button>
    </li>
  );
}

const ROWS = {
  unset: { icon: 'gear', text: '設定', press: doToggleService },
  idle: { icon: 'play', text: '接続', press: doToggleService },
  connecting: { icon: 'close', text: 'やめる', press: stopConnecting },
  live: { icon: 'stop', text: '切る', press: askAndCut },
} as const;
