import { expect, test } from 'vitest';
import { _describeForeignHolder, _homeMasker, _portHolderForUser } from './port-holder.ts';

const JAVA = 'C:\\Program Files\\Plumivo\\resources\\jre\\bin\\java.exe';
const user = { home: 'C:\\Users\\花子', name: '花子' };

function process(executablePath: string, commandLine = '') {
  return { executablePath, commandLine, name: executablePath.split('\\').at(-1) ?? '' };
}

test.each([
  ['C:\\Games\\CraftHost\\runtime\\jdk-21\\bin\\javaw.exe', 'CraftHost'],
  ['C:\\Users\\花子\\AppData\\Roaming\\.minecraft\\runtime\\java-runtime-delta\\windows-x64\\bin\\java.exe', ''],
  ['C:\\Users\\花子\\AppData\\Local\\Programs\\花子のサーバー\\app-1.2.3\\server.exe', '…のサーバー'],
  ['C:\\Users\\花子\\server.exe', ''],
  ['D:\\server.exe', ''],
  ['c:\\WINDOWS\\System32\\Tools\\svchost.exe', ''],
  ['C:\\WindowsApps\\Blocks\\blocks.exe', 'Blocks'],
  ['c:/program files/plumivo/resources/jre/bin/JAVA.EXE', ''],
])('%s is called "%s"', (path, app) => {
  expect(_portHolderForUser(process(path), JAVA, user)).toMatchObject({ app });
});

test('the streamer sees the holder without the account name', () => {
  expect(_portHolderForUser(process('C:\\Users\\花子\\Tools\\CraftHost\\host.exe'), JAVA, user)).toEqual({
    plumivo: false,
    app: 'CraftHost',
    exeName: 'host.exe',
    where: 'C:\\Users\\…\\Tools\\CraftHost\\host.exe',
  });
  expect(_portHolderForUser(process(JAVA), JAVA, user)).toMatchObject({ plumivo: true, app: '', where: JAVA });
  // Of a process with higher rights only the name is known, and without a Java of its own no server is the program's.
  const hidden = { executablePath: '', commandLine: '', name: 'java.exe' };
  expect(_portHolderForUser(hidden, 'java', user)).toEqual({ plumivo: false, app: '', exeName: 'java.exe', where: '' });
  expect(_portHolderForUser(null, '', user)).toEqual({ plumivo: false, app: '', exeName: '', where: '' });
});

test('the log names the jar and nothing else of a command line', () => {
  const secretive = process(
    'C:\\Users\\花子\\jdk\\bin\\java.exe',
    'java -Dtoken=hidden -jar "C:\\Users\\花子\\花子 server\\花子.paper.jar" --key hidden',
  );
  expect(_describeForeignHolder(7, secretive, 12, JAVA, user)).toBe(
    '名前=java.exe / 場所=%USERPROFILE%\\jdk\\bin\\java.exe / 同梱のJava=いいえ / jar=%USERNAME%.paper.jar / 前回の記録=別のPID(12)',
  );
  expect(_describeForeignHolder(7, null, null, JAVA, user)).toBe(
    '名前=不明 / 場所=取れない / 同梱のJava=いいえ / jar=なし / 前回の記録=記録なし',
  );
  expect(_describeForeignHolder(7, process(JAVA), 7, JAVA, user)).toContain(
    '同梱のJava=はい / jar=なし / 前回の記録=一致',
  );
});

test('the home folder is masked in every spelling, and only as a whole', () => {
  const mask = _homeMasker({ home: 'C:\\Users\\a.b\\', name: 'x' }, '~', '?');
  expect(mask('c:/users\\\\A.B/x "C:\\Users\\a.b" C:\\Users\\a.bc C:\\Users\\aXb\\')).toBe(
    '~/x "~" C:\\Users\\a.bc C:\\Users\\aXb\\',
  );
  expect(mask('x'.repeat(201))).toBe(`${'x'.repeat(200)}…`);
});
