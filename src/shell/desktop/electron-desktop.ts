import { join } from 'node:path';
import {
  app,
  BrowserWindow,
  desktopCapturer,
  dialog,
  globalShortcut,
  Menu,
  screen,
  session,
  shell,
  type WebContents,
} from 'electron';
import type { BluetoothPageOptions } from './bluetooth.ts';
import type { Cover, CoverOptions } from './cover.ts';
import {
  type Desktop,
  type DesktopWindow,
  type HiddenPage,
  type HiddenPageOptions,
  LEAVE_PAGE,
  type WindowOptions,
} from './desktop.ts';
import { system } from './system.ts';

/**
 * Windows are Electron's, which can do all that the program asks for. Nothing but the way to them stands here.
 *
 * It was never run: no machine that this was written on has Electron's program.
 */
export function createElectronDesktop(): Desktop {
  let mainWindow: BrowserWindow | null = null;
  return {
    async openWindow(options) {
      await app.whenReady();
      Menu.setApplicationMenu(null);
      mainWindow = openMainWindow(options);
      mainWindow.once('closed', () => {
        mainWindow = null;
      });
      return faceOf(mainWindow);
    },
    async pickFolder({ title, defaultPath }) {
      const question = { title, properties: ['openDirectory' as const], ...(defaultPath && { defaultPath }) };
      const { filePaths } = await (mainWindow
        ? dialog.showOpenDialog(mainWindow, question)
        : dialog.showOpenDialog(question));
      return filePaths[0] ?? '';
    },
    openOutside(address) {
      shell.openExternal(address).catch((error: Error) => console.error(`${error.message}: ${address}`));
    },
    bluetooth: {
      ...system.bluetooth,
      openPage: (options) => openHidden(options),
    },
    covers: {
      open: openCover,
      onHotkey(run) {
        globalShortcut.register('Ctrl+Alt+M', run);
        return () => globalShortcut.unregister('Ctrl+Alt+M');
      },
    },
  };
}

/** Of a load that was given up for the next one. */
const ABORTED = -3;

function openMainWindow(options: WindowOptions): BrowserWindow {
  const { address, width, height } = options;
  const window = new BrowserWindow({
    width,
    height,
    backgroundColor: '#1a1917',
    webPreferences: { autoplayPolicy: 'no-user-gesture-required' },
  });
  const page = window.webContents;
  page.setWindowOpenHandler(({ url }) => {
    options.onNewWindow(url);
    return { action: 'deny' };
  });
  page.on('will-navigate', (event) => options.mayNavigate(event.url) || event.preventDefault());
  page.on('before-input-event', (event, { type, key, control: ctrl, alt, meta, shift }) => {
    const action = type === 'keyDown' && options.appKey({ key, ctrl, alt, meta, shift });
    if (!action) return;
    event.preventDefault();
    options.onAppKey(action);
  });
  page.on('did-finish-load', options.onLoaded);
  page.on('did-fail-load', (_event, code, reason, _address, isMainFrame) => {
    if (isMainFrame && code !== ABORTED) options.onLoadFailed(reason);
  });
  page.on('render-process-gone', options.onCrashed);
  window.once('closed', options.onClosed);
  // Windows shuts down, and nothing is closed before.
  window.once('session-end', options.onClosed);
  load(page, address);
  return window;
}

function faceOf(window: BrowserWindow): DesktopWindow {
  const page = window.webContents;
  return {
    openHidden: (options) => openHidden(options, window),
    load: (address) => load(page, address),
    reload: () => page.reload(),
    raise() {
      if (window.isMinimized()) window.restore();
      window.focus();
    },
    zoom(step) {
      page.zoomLevel = step === 'reset' ? 0 : page.zoomLevel + (step === 'in' ? 0.5 : -0.5);
    },
    close() {
      const leave = page.executeJavaScript(LEAVE_PAGE);
      // The streamer may have closed it meanwhile.
      leave.finally(() => window.close()).catch(() => {});
    },
  };
}

function load(page: WebContents, address: string) {
  // The window's events tell of a failure.
  page.loadURL(address).catch(() => {});
}

async function openHidden(
  options: HiddenPageOptions | BluetoothPageOptions,
  parent?: BrowserWindow,
): Promise<HiddenPage> {
  await app.whenReady();
  const window = new BrowserWindow({
    show: false,
    skipTaskbar: true,
    webPreferences: {
      preload: join(import.meta.dirname, 'hidden-page-preload.cjs'),
      backgroundThrottling: false,
      autoplayPolicy: 'no-user-gesture-required',
    },
  });
  const page = window.webContents;
  let isWanted = true;
  const close = () => {
    isWanted = false;
    window.destroy();
  };
  page.ipc.on('tell-shell', (_event, text: string) => options.onMessage(text));
  page.on('render-process-gone', () => window.destroy());
  window.once('closed', () => isWanted && options.onLost());
  parent?.once('closed', () => window.destroy());
  if ('onDevices' in options) {
    page.on('select-bluetooth-device', (event, devices, choose) => {
      event.preventDefault();
      const found = devices.map(({ deviceId: id, deviceName: name }) => ({ id, name }));
      options.onDevices(found, (id) => choose(id ?? ''));
    });
  }
  try {
    await page.loadURL(options.address);
  } catch (error) {
    close();
    throw error;
  }
  return {
    send(message) {
      page.executeJavaScript(`fromShell(${JSON.stringify(message)})`, true).catch(() => {});
    },
    close,
  };
}

async function openCover({ address, takesInput, ...options }: CoverOptions): Promise<Cover> {
  await app.whenReady();
  const { bounds } = screen.getPrimaryDisplay();
  const window = new BrowserWindow({
    ...bounds,
    show: false,
    frame: false,
    transparent: true,
    backgroundColor: '#00000000',
    hasShadow: false,
    resizable: false,
    movable: false,
    skipTaskbar: true,
    focusable: takesInput,
    webPreferences: takesInput ? {} : { session: filmingSession() },
  });
  window.setAlwaysOnTop(true, 'screen-saver');
  window.setVisibleOnAllWorkspaces(true, { visibleOnFullScreen: true });
  window.setContentProtection(true);
  window.setIgnoreMouseEvents(!takesInput);
  const comeToFront = () => {
    window.focus();
    window.moveTop();
  };
  window.once('ready-to-show', () => {
    if (takesInput) {
      window.show();
      comeToFront();
      window.on('blur', comeToFront);
    } else {
      window.showInactive();
    }
    // Windows keeps the taskbar's place free when it shows a window.
    window.setBounds(bounds);
  });
  window.once('closed', options.onClosed);

  const page = window.webContents;
  page.on('before-input-event', (_event, { type, key }) => {
    if (type === 'keyDown' && key === 'Escape') options.onEscape();
  });
  page.on('console-message', ({ message }) => options.onMessage(message));
  page.on('did-fail-load', (_event, code, reason) => code !== ABORTED && options.onFailed(reason));
  page.on('render-process-gone', (_event, { reason }) => options.onFailed(reason));
  load(page, address);
  return { close: () => window.destroy() };
}

/** In it a file of the program may film the primary display. Nobody else may film anything. */
function filmingSession() {
  const filming = session.fromPartition('qvr-mosaic');
  filming.setDisplayMediaRequestHandler(async ({ frame }, answer) => {
    const isOwn = frame?.url.startsWith('file:');
    const screens = isOwn ? await desktopCapturer.getSources({ types: ['screen'] }).catch(() => []) : [];
    const primary = String(screen.getPrimaryDisplay().id);
    const video = screens.find(({ display_id }) => display_id === primary) ?? screens[0];
    answer(video ? { video } : null);
  });
  return filming;
}
