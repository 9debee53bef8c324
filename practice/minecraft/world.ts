import { randomUUID } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { rename } from '../../src/common/write-file.ts';

/** A practice world. Each of its files names the world that it belongs to, so that half of one is noticed. */
export interface World {
  id: string;
  seed: string;
  difficulty: string;
  /** How often it has been saved. */
  saves: number;
}

const PARTS = ['region/r.0.0.mca', 'region/r.0.-1.mca', 'data/raids.dat'];

/** Where older versions of the game keep the Nether and the End. */
const BESIDE = ['../world_nether/DIM-1/region/r.0.0.mca', '../world_the_end/DIM1/region/r.0.0.mca'];

export function makeWorld(folder: string, start: Partial<World> = {}): World {
  const world: World = { id: randomUUID(), seed: '', difficulty: 'easy', saves: 0, ...start };
  for (const part of PARTS) write(join(folder, part), world.id);
  saveWorld(folder, world);
  return world;
}

export function saveWorld(folder: string, world: World): void {
  const file = join(folder, 'level.dat');
  write(`${file}_new`, JSON.stringify(world));
  rename(`${file}_new`, file);
}

/** Null when the folder has none. Throws when a part is missing or belongs to another world. */
export function readWorld(folder: string): World | null {
  const text = readIfThere(join(folder, 'level.dat'));
  if (text === null) return null;
  const world: World = JSON.parse(text);
  for (const part of PARTS) check(world, part, readIfThere(join(folder, part)));
  for (const part of BESIDE) check(world, part, readIfThere(join(folder, part)) ?? world.id);
  return world;
}

export function makeOldDimensions(folder: string, { id }: World): void {
  for (const part of BESIDE) write(join(folder, part), id);
}

function check({ id }: World, part: string, found: string | null) {
  if (found !== id) throw new Error(`${part} belongs to ${found ?? 'nothing'}, the world is ${id}`);
}

function write(file: string, text: string) {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, text);
}

function readIfThere(file: string): string | null {
  try {
    return readFileSync(file, 'utf8');
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null;
    throw error;
  }
}
