/** What the site's phone page has around the editor's screens: a bar, its own home below the list, and a game to play. */
import { render } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { Icon, type IconName } from '../../../src/pages/editor/ui/index.ts';
import { drawHome } from './home.ts';
import { editor, orSignIn } from './names.ts';
import { play } from './play.ts';

/** All that the bar shows of the editor. */
const seen = () => JSON.stringify([editor.__qvrLive(), editor.__ttsOn()]);

function PhoneBar() {
  const [, look] = useState(seen);
  useEffect(() => {
    const timer = setInterval(() => look(seen()), 1000);
    return () => clearInterval(timer);
  }, []);
  const sites = Object.entries(editor.__qvrLive()) as [Parameters<typeof editor.doToggleService>[0], Site][];
  const isLive = sites.some(([, { connected }]) => connected);
  const isBusy = sites.some(([, { busy }]) => busy);
  const connect = () => {
    const [site = 'tiktok'] =
      sites.find(([, { connected }]) => connected) ?? sites.find(([, { hasId }]) => hasId) ?? [];
    editor.doToggleService(site);
    look(seen());
  };
  return (
    <>
      <BarButton
        icon="home"
        text="ホーム"
        look="phone-bar-here"
        onPress={() => scrollTo({ top: 0, behavior: 'smooth' })}
      />
      <BarButton
        icon="broadcast"
        text={isBusy ? '接続中…' : isLive ? '配信中' : '配信に接続'}
        look={isLive && !isBusy ? 'phone-bar-live' : ''}
        onPress={connect}
      />
      <BarButton
        icon="speaker"
        text="読み上げ"
        look={editor.__ttsOn() ? 'phone-bar-on' : ''}
        onPress={orSignIn('tts', editor.openTtsPanel)}
      />
      <BarButton icon="play" text="プレイ" onPress={play} />
    </>
  );
}

type Site = ReturnType<typeof editor.__qvrLive>['tiktok'];

interface BarButtonProps {
  icon: IconName;
  text: string;
  look?: string;
  onPress(): unknown;
}

function BarButton({ icon, text, look = '', onPress }: BarButtonProps) {
  return (
    <button type="button" class={look} onClick={onPress}>
      <Icon name={icon} />
      {text}
    </button>
  );
}

const bar = document.querySelector('.phone-bar');
if (bar) render(<PhoneBar />, bar);
drawHome();
