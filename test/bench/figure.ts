/** One measured cost, beside what the same work costs without us. */
export interface Figure {
  name: string;
  unit: string;
  ours: number;
  bare: number;
  /** How many times the bare cost it may be. */
  aim: number;
}

/** Medians of several runs. The two take turns, so that a busy moment of the machine hits both. */
export async function inTurn(runs: number, ours: () => Promise<number>, bare: () => Promise<number>) {
  const costs: { ours: number; bare: number }[] = [];
  for (let run = 0; run < runs; run++) costs.push({ ours: await ours(), bare: await bare() });
  return { ours: median(costs.map((cost) => cost.ours)), bare: median(costs.map((cost) => cost.bare)) };
}

function median(values: number[]): number {
  return values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN;
}
