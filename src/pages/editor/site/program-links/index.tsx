import type { ComponentChildren } from 'preact';
import { registerHeaderRest } from '../../frame/header-rest.tsx';
import { canLaunch, launchProgram } from '../../frame/launch-program.ts';
import { place, signInFirst } from '../../frame/place.ts';
import { siteHref } from '../../frame/site-page.ts';
import { Button, Icon } from '../../ui/index.ts';

/** From the browser to the program on the streamer's computer: start it, or get it first. */
export function startProgramLinks(): void {
  registerHeaderRest(FoldedRest);
}

const REST = 'header-rest';

/** In a line of its own it would cost a part of each screen: where there is no room, it opens below one button. */
function FoldedRest({ children }: { children?: ComponentChildren }) {
  return (
    <>
      <button
        type="button"
        class="icon-button header-more"
        popovertarget={REST}
        title="ほかの操作"
        aria-label="ほかの操作"
      >
        <Icon name="more" />
      </button>
      <div id={REST} class="header-rest" popover="auto">
        <ProgramLinks />
        {children}
      </div>
    </>
  );
}

function ProgramLinks() {
  return (
    <>
      {(canLaunch || place.isGuest) && (
        <Button kind="quiet" onPress={() => signInFirst('app') || launchProgram()}>
          アプリを起動
        </Button>
      )}
      <a
        class="icon-button"
        href={siteHref('/download')}
        target="_blank"
        rel="noreferrer"
        title="PCアプリをダウンロード"
        aria-label="PCアプリをダウンロード"
      >
        <Icon name="download" />
      </a>
    </>
  );
}
