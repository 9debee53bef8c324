/**
 * Who keeps a port from the game, in words. They reach the streamer's log and, with a problem report, the maker: so no
 * account name, and of a command line nothing but the jar, for other programs get their passwords there.
 */
import { win32 } from 'node:path';
import type { PortHolder } from '../../../rules/devices/game-server.ts';
import { cutText, literally } from '../../../rules/text.ts';
import type { ProcessFingerprint } from './system.ts';

/** The user that the program runs for. */
export interface User {
  home: string;
  name: string;
}

const LONGEST_NAME = 60;
const LONGEST_TEXT = 200;

/** Folders that say nothing of the program in them. */
const _GENERIC_DIRS = new RegExp(
  `^(?:${[
    'bin|jre|jdk.*|java.*|openjdk.*|runtime|.*-runtime.*|resources|app|app-[\\d.]+|lib|jvm|current|x64|x86|amd64',
    'win|win32|win64|windows.*|programs|local|roaming|appdata|program files|program files \\(x86\\)|programdata',
    'common files|oracle|javapath|eclipse adoptium|adoptium|temurin.*|zulu.*|microsoft|server|servers',
    'desktop|documents|downloads|onedrive.*|デスクトップ|ドキュメント|ダウンロード|\\..*',
  ].join('|')})$`,
  'i',
);
const _UNNAMED_ROOT = /^[a-z]:[\\/]+windows(?:[\\/]|$)/i;

export function _portHolderForUser(
  fingerprint: ProcessFingerprint | null,
  javaExe: string,
  user: User,
): Omit<PortHolder, 'port'> {
  const { executablePath = '', name = '' } = fingerprint ?? {};
  const plumivo = isSamePath(executablePath, javaExe);
  const mask = _homeMasker(user, user.home.replace(/[^\\/]+[\\/]*$/, '…'), '…');
  return {
    plumivo,
    app: cutText(mask(plumivo ? '' : programName(executablePath)), LONGEST_NAME),
    exeName: cutText(name || win32.basename(executablePath), LONGEST_NAME),
    where: mask(executablePath),
  };
}

/** The innermost folder with a name of its own. A folder that a user keeps programs in has none. */
function programName(executablePath: string): string {
  if (_UNNAMED_ROOT.test(executablePath)) return '';
  const folders = executablePath.split(/[\\/]+/).slice(0, -1);
  for (let at = folders.length - 1; at > 0; at--) {
    const [parent = '', folder = ''] = folders.slice(at - 1);
    if (/^users$/i.test(parent) || /^users$/i.test(folder)) return '';
    if (!_GENERIC_DIRS.test(folder)) return folder;
  }
  return '';
}

/** `recordedPid`: of the server that the program started last and whose end it has not seen. */
export function _describeForeignHolder(
  pid: number,
  fingerprint: ProcessFingerprint | null,
  recordedPid: number | null,
  javaExe: string,
  user: User,
): string {
  const { executablePath = '', commandLine = '', name = '' } = fingerprint ?? {};
  const mask = _homeMasker(user, '%USERPROFILE%', '%USERNAME%');
  const jar = /[^\s\\/"']*\.jar/i.exec(commandLine)?.[0];
  const record = recordedPid === pid ? '一致' : `別のPID(${recordedPid})`;
  return [
    `名前=${name || '不明'}`,
    `場所=${mask(executablePath) || '取れない'}`,
    `同梱のJava=${isSamePath(executablePath, javaExe) ? 'はい' : 'いいえ'}`,
    `jar=${jar ? mask(jar) : 'なし'}`,
    `前回の記録=${recordedPid === null ? '記録なし' : record}`,
  ].join(' / ');
}

export function _homeMasker(user: User, homeRepl: string, userRepl: string): (text: string) => string {
  const folders = user.home.replace(/[\\/]+$/, '').split(/[\\/]+/);
  const home = new RegExp(`${folders.map(literally).join('[\\\\/]+')}(?=[\\\\/"']|$)`, 'gi');
  const account = new RegExp(literally(user.name), 'gi');
  return (text) => {
    let masked = user.home ? text.replace(home, () => homeRepl) : text;
    if (user.name.length > 1) masked = masked.replace(account, () => userRepl);
    return masked.length > LONGEST_TEXT ? `${cutText(masked, LONGEST_TEXT)}…` : masked;
  };
}

/** Windows writes one path in many ways. */
export function isSamePath(one: string, other: string): boolean {
  const [a, b] = [one, other].map((path) => win32.normalize(path).toLowerCase());
  return Boolean(one && other) && a === b;
}
