/**
 * How much processor time an action uses, in milliseconds. Unlike its duration, that doesn't grow when the computer is
 * busy with other programs.
 */
export async function processorTimeOf(action: () => unknown): Promise<number> {
  const start = process.cpuUsage();
  await action();
  const { user, system } = process.cpuUsage(start);
  return (user + system) / 1000;
}

/** The average processor time of each action, in milliseconds. */
export async function processorTimes<Name extends string>(
  rounds: number,
  actions: Record<Name, () => unknown>,
): Promise<Record<Name, number>> {
  const entries = Object.entries(actions) as [Name, () => unknown][];
  const times = Object.fromEntries(entries.map(([name]) => [name, 0])) as Record<Name, number>;
  // The actions take turns, so that other load on the computer slows them all alike. Rounds below 0 aren't counted:
  // Node is still compiling the code.
  for (let round = -rounds / 4; round < rounds; round++) {
    for (const [name, action] of entries) {
      const time = await processorTimeOf(action);
      if (round >= 0) times[name] += time / rounds;
    }
  }
  return times;
}
