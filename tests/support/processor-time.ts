/**
 * The processor's time that an action takes, in milliseconds. On a busy computer everything waits besides, for the disk
 * and for its turn: that is no slowness of the program's.
 */
export async function processorTimeOf(action: () => unknown): Promise<number> {
  const start = process.cpuUsage();
  await action();
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1000;
}

/** What each takes on average. */
export async function processorTimes<Name extends string>(
  rounds: number,
  actions: Record<Name, () => unknown>,
): Promise<Record<Name, number>> {
  const entries = Object.entries(actions) as [Name, () => unknown][];
  const times = Object.fromEntries(entries.map(([name]) => [name, 0])) as Record<Name, number>;
  // In turns: what slows one slows the other. The first rounds still compile the code.
  for (let round = -rounds / 4; round < rounds; round++) {
    for (const [name, action] of entries) {
      const time = await processorTimeOf(action);
      if (round >= 0) times[name] += time / rounds;
    }
  }
  return times;
}
