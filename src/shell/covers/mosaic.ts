import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { clamp, numberOr } from '../../rules/values.ts';
import type { Covers } from '../desktop/cover.ts';
import { type CoverWindow, openCoverWindow } from './cover-window.ts';

/** The streamer's own screen in coarse blocks, while the viewers see it as it is. */
export interface Mosaic {
  /** An open one stays as it is, for so long from now on. `block`: the size of a block in points. */
  mosaicOpen(sec: number, block: number): void;
  mosaicClose(): void;
}

interface MosaicOptions {
  covers: Covers;
  programDir: string;
  log(line: string): void;
}

export function createMosaic({ covers, programDir, log }: MosaicOptions): Mosaic {
  let mosaicWin: CoverWindow | null = null;
  let mosaicTimer: NodeJS.Timeout | undefined;

  function openWindow(block: number) {
    const page = pathToFileURL(join(programDir, 'views', 'mosaic.html'));
    page.searchParams.set('block', String(clamp(numberOr(block, 0) || 24, 4, 80)));
    const freeHotkey = covers.onHotkey(mosaicClose);
    mosaicWin = openCoverWindow(covers, {
      name: 'モザイク',
      address: page.href,
      takesInput: false,
      closeWord: 'qvr-mosaic-close',
      onGone() {
        mosaicWin = null;
        clearTimeout(mosaicTimer);
        freeHotkey();
      },
      log,
    });
  }

  function mosaicClose() {
    mosaicWin?.close();
  }

  return {
    mosaicOpen(sec, block) {
      clearTimeout(mosaicTimer);
      mosaicTimer = setTimeout(mosaicClose, clamp(numberOr(sec, 0) || 15, 1, 300) * 1000);
      if (!mosaicWin) openWindow(block);
    },
    mosaicClose,
  };
}
