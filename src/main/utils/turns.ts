/** Tasks of the same name run one after another, in the order in which they were asked for; the others don't wait. */
export class Turns {
  private readonly last = new Map<string, Promise<unknown>>();

  async take<Result>(task: () => Promise<Result>, name = ''): Promise<Result> {
    const turn = runAfter(this.last.get(name), task);
    this.last.set(name, turn);
    try {
      return await turn;
    } finally {
      if (this.last.get(name) === turn) this.last.delete(name);
    }
  }
}

async function runAfter<Result>(before: Promise<unknown> | undefined, task: () => Promise<Result>): Promise<Result> {
  await before?.catch(() => undefined); // its own caller hears of it
  return task();
}
