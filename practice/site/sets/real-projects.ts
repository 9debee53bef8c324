import type { Express } from 'express';
import type { RealProject, RealTrigger } from '../../../src/rules/editor/real-projects.ts';
import { sentGift, TIKTOK_GIFTS } from '../../gifts.ts';
import { firstSlots, notFound } from '../answers.ts';
import { saveSlots, wait } from '../data/first-evening.ts';
import type { SiteRow, StreamerData } from '../data/streamer-data.ts';
import { addSet } from './set-list.ts';

interface Project extends RealProject {
  rows: readonly (RealProject['rows'][number] & { name: string })[];
}

const gift = (giftName: string): RealTrigger => ({
  giftName,
  giftIds: TIKTOK_GIFTS.filter(({ name }) => name === giftName).map(({ id }) => id),
});

const PLUG = {
  name: 'SwitchBot プラグミニ',
  via: 'Wi-Fi',
  buy: 'SwitchBot プラグミニ（JP）',
  how: 'ギフトが来ると電源が入り、秒数がすぎると切れます',
};

/** What gifts can do in the practice room. */
export const REAL_PROJECTS: readonly Project[] = [
  {
    id: 'card-tower',
    name: 'トランプタワーを守れ',
    desc: 'ギフトでブロワーが回り、トランプの塔に風が当たります。',
    catchText: '積むのが先か、吹き飛ぶのが先か',
    level: 'ふつう',
    prepTime: '15 分くらい',
    rental: '',
    about: '配信しながらトランプの塔を積みます。視聴者のギフトでブロワーが回り、高いギフトほど長く風が当たります。',
    devices: [
      PLUG,
      { name: 'ブロワー', via: 'プラグにさす', buy: 'コンセント式の小さなもの', how: '塔に風を送ります' },
    ],
    rows: [
      { name: 'そよ風', trigger: gift('Rose'), sec: 1 },
      { name: 'つよい風', trigger: gift('Doughnut'), sec: 3 },
      { name: '台風', trigger: gift('Hand Hearts'), sec: 8 },
      { name: 'みんなの風', trigger: { type: 'like', every: 1000 }, sec: 2 },
      { name: 'ようこその風', trigger: { type: 'follow' }, sec: 1 },
    ],
    setup: [
      { t: 'ブロワーをプラグにさす', d: 'スイッチは入れたままにします。' },
      { t: 'プラグを登録する', d: 'SwitchBot のアプリでプラグを足し、トークンをここの設定に入れます。' },
      { t: '風を合わせる', d: '行の「実行」で回し、塔がゆれるくらいの向きと強さにします。' },
    ],
    needs: ['トランプ 2 組', 'ブロワー', 'SwitchBot プラグミニ'],
    safety: ['顔や目に風を当てない', '火や水のそばで使わない', 'そばを離れるときはプラグを抜く'],
  },
  {
    id: 'balloon',
    name: '風船を落とすな',
    desc: 'ギフトの風で、風船が逃げたり戻ったりします。',
    catchText: '',
    level: 'かんたん',
    prepTime: '5 分くらい',
    rental: '扇風機は 3 日から借りられます（練習用）',
    about: '風船をうちわであおぎ続けます。視聴者のギフトで扇風機が回り、風船の行き先が変わります。',
    devices: [PLUG, { name: '扇風機', via: 'プラグにさす', buy: '羽根にカバーのあるもの', how: '風船を流します' }],
    rows: [
      { name: 'ひと吹き', trigger: gift('Finger Heart'), sec: 2 },
      { name: '強風', trigger: gift('Perfume'), sec: 5 },
    ],
    setup: [{ t: '扇風機をプラグにさす', d: 'スイッチは「弱」にします。' }],
    needs: ['風船', '扇風機', 'SwitchBot プラグミニ'],
    safety: ['羽根に指や髪を近づけない'],
  },
];

export function mountRealProjects(app: Express, data: StreamerData): void {
  app.post('/api/web/real/new-set', (request, response) => {
    const { body } = request;
    const project = REAL_PROJECTS.find(({ id }) => id === body.project);
    if (!project) return notFound(response);
    const { name, rows } = project;
    const { deviceId = '', deviceType = '' } = body;
    const order = (command: string) => ({ type: 'command', target: 'switchbot', deviceId, deviceType, command });
    const set = addSet(data, { name, category_name: name });
    saveSlots(data, Number(set.id), {}, firstSlots(request));
    for (const [place, row] of rows.entries()) {
      data.save('actions', {
        id: data.newId('actions'),
        set_id: set.id,
        name: row.name,
        platform: 'tiktok',
        trigger_json: storedTrigger(row.trigger),
        device: 'switchbot',
        repeat_count: 1,
        sort_order: place + 1,
        enabled: 1,
        params_json: { steps: [order('turnOn'), wait(row.sec), order('turnOff')] },
      });
    }
    response.json({ setId: set.id, name, needsDevice: deviceId ? 0 : rows.length });
  });
}

/** As a rule has it. */
function storedTrigger({ type, every, giftName = '' }: RealTrigger): SiteRow {
  if (type === 'like') return { type, data: { mode: 'total', count: every } };
  return type === 'follow' ? { type, data: { count: 1 } } : { type: 'gift', data: sentGift(giftName) };
}
