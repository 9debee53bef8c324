import { boot } from '../boot.ts';
import { registerHeaderPart } from '../frame/header-part.tsx';
import { place, signInFirst } from '../frame/place.ts';
import { siteHref } from '../frame/site-page.ts';
import { Button, Icon, LinkButton } from '../ui/index.ts';

/** From the browser to the program on the streamer's computer: start it, or get it first. */
export function startProgramLinks(): void {
  registerHeaderPart(ProgramLinks);
}

function ProgramLinks() {
  return (
    <>
      {boot.STUDIO_APP_LAUNCH ? (
        <LinkButton href={boot.STUDIO_APP_LAUNCH}>アプリを起動</LinkButton>
      ) : (
        place.isGuest && (
          <Button kind="quiet" onPress={() => signInFirst('app')}>
            アプリを起動
          </Button>
        )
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
