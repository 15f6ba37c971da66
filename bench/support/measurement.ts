/** One line of what `npm run bench` prints. */
export interface Measurement {
  what: string;
  figure: number;
  unit: string;
  /** Baseline: what a minimal program for the same task achieves, measured in the same rounds. */
  limit?: number;
  /** How much longer ours takes: the median over the rounds. */
  ratio?: number;
  goal: string;
  isMet: boolean;
}

/** Measured from call to return, unless it returns a time of its own. */
type Candidate = () => unknown;

/** Runs the limit (baseline) and the program alternately, so that noise affects both equally. */
export async function compare(
  what: string,
  {
    limit,
    program,
    goal,
    rounds = 5,
  }: { limit: Candidate; program: Candidate; goal: number; rounds?: number },
): Promise<Measurement> {
  const times: { limit: number; program: number }[] = [];
  for (let round = 0; round < rounds; round++) {
    times.push({ limit: await time(limit), program: await time(program) });
  }
  const ratio = median(times.map((round) => round.program / round.limit));
  return {
    what,
    figure: median(times.map((round) => round.program)),
    unit: 'ms',
    limit: median(times.map((round) => round.limit)),
    ratio,
    goal: `≤ ×${goal}`,
    isMet: ratio <= goal,
  };
}

/** For a figure that has to stay below a fixed one, such as a stall of the main process. */
export const atMost = (what: string, figure: number, goal: number, unit = 'ms'): Measurement => ({
  what,
  figure,
  unit,
  goal: `≤ ${goal} ${unit}`,
  isMet: figure <= goal,
});

async function time(candidate: Candidate): Promise<number> {
  globalThis.gc?.();
  const started = performance.now();
  const own = await candidate();
  return typeof own === 'number' ? own : performance.now() - started;
}

export const median = (values: number[]) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? NaN;
