import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import type { GameValues } from '../../../../rules/editor/browser-games.ts';
import { createFrameEditing } from './editing.ts';
import { type FrameItem, type FrameShape, shapeOfGame } from './layout.ts';

const box = { x: 0, y: 0, w: 100, h: 100 };
const item = (id: string): FrameItem => ({ id, box });

/** Two devices that have the same layout open. */
function openTwice(ids: string) {
  const values = signal<GameValues>({ frItems: ids.split(' ').map(item) });
  const open = () =>
    createFrameEditing({
      shape: shapeOfGame('corvimesh') as FrameShape,
      values,
      write: (fields) => {
        values.value = { ...values.peek(), ...fields };
      },
    });
  const [phone, tablet] = [open(), open()];
  const move = (device: typeof phone, id: string, x: number) => {
    device.select(id);
    device.preview(id, { ...box, x });
    device.savePreview();
    device.endStep();
  };
  const now = () => phone.items.peek().map((one) => (one.box.x ? `${one.id}:${one.box.x}` : one.id));
  return { phone, tablet, move, now: () => now().join(' '), values };
}

test('what is taken back on one device leaves alone what another one has done since', () => {
  const { phone, tablet, move, now, values } = openTwice('game a b c');
  move(phone, 'a', 10);
  move(tablet, 'b', 20);
  phone.undo();
  expect(now()).toBe('game a b:20 c');
  phone.redo();
  expect(now()).toBe('game a:10 b:20 c');

  phone.change(phone.items.peek().filter(({ id }) => id !== 'b'));
  tablet.change([...tablet.items.peek(), item('new')]);
  phone.undo();
  expect(now()).toBe('game a:10 b:20 c new');
  tablet.undo();
  expect(now()).toBe('game a:10 b:20 c');

  tablet.change(tablet.items.peek().filter(({ id }) => id !== 'a'));
  phone.undo();
  expect(now()).toBe('game b:20 c');

  tablet.turn('v');
  tablet.undo();
  expect(values.peek()).toMatchObject({ frOri: undefined });
});

test('all sizes of one press are a step, and the way of a finger before them is another', () => {
  const { phone, move, now } = openTwice('game a');
  move(phone, 'a', 30);
  for (const x of [40, 50]) {
    phone.preview('a', { ...box, x });
    phone.savePreview();
  }
  phone.undo();
  expect(now()).toBe('game a:30');
  phone.undo();
  expect(now()).toBe('game a');
});
