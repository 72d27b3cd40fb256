/** Runs tasks with the same name one after another. Tasks with different names don't wait for each other. */
export class TaskQueue {
  private readonly last = new Map<string, Promise<unknown>>();

  async run<Result>(task: () => Promise<Result>, name = ''): Promise<Result> {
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
  await before?.catch(() => undefined); // ignore an error of the earlier task: its own caller handles it
  return task();
}
