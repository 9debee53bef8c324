import { type FileOrder, fetchFile, fetchList } from '../../../common/fetch-file.ts';
import { MEMBER_SITE } from '../../../rules/release-names.ts';
import { asRecord } from '../../../rules/values.ts';
import type { SetUpOrder, TellLine } from './index.ts';

const PAPER = 'https://fill.papermc.io';
/** The service refuses whoever doesn't say who asks. */
const PAPER_API_UA = `Plumivo/1.0 (${MEMBER_SITE})`;

/** Fetches the newest finished build of the server for a Minecraft version. */
export async function fetchServer(
  path: string,
  { mcVersion, log, progress, signal }: Omit<SetUpOrder, 'spec'>,
): Promise<void> {
  log('PaperMC のビルド情報を取得中...');
  const { address, checksum } = await _getDownloadUrl(mcVersion, log, signal);
  log(`ダウンロード開始: ${address}`);
  await fetchFile(address, path, { headers: { 'user-agent': PAPER_API_UA }, signal, checksum, progress });
}

async function _getDownloadUrl(
  mcVersion: string,
  log: TellLine,
  signal: AbortSignal,
): Promise<{ address: string; checksum: NonNullable<FileOrder['checksum']> }> {
  const builds = await fetchList(`${PAPER}/v3/projects/paper/versions/${mcVersion}/builds`, PAPER_API_UA, signal);
  if (builds.length === 0) throw new Error(`Paper ${mcVersion} のビルドが見つかりません`);
  const stable = builds.filter(({ channel }) => channel === 'STABLE');
  // The sort keeps the order of the list for builds of one number.
  const build = stable.sort((a, b) => buildNumber(b) - buildNumber(a))[0];
  if (!build) throw new Error(`Paper ${mcVersion} の STABLE ビルドが見つかりません`);

  const { url, name, checksums } = asRecord(asRecord(build.downloads)['server:default']);
  if (typeof url !== 'string' || !url) throw new Error(`Paper ${mcVersion} のダウンロードURLが取得できませんでした`);
  log(`Paper ビルド ${buildNumber(build)} (${name || 'server:default'}) を使用します`);
  return { address: url, checksum: { kind: 'sha256', digits: asRecord(checksums).sha256 } };
}

function buildNumber({ id, build }: Readonly<Record<string, unknown>>): number {
  return [id, build].find((number) => typeof number === 'number') ?? -1;
}
