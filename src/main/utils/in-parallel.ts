export async function inParallel<Item>(
  items: Iterable<Item>,
  atOnce: number,
  work: (item: Item) => Promise<unknown>,
): Promise<void> {
  const waiting = [...items];
  async function takeNext(): Promise<void> {
    while (waiting.length > 0) await work(waiting.shift()!);
  }
  await Promise.all(Array.from({ length: atOnce }, takeNext));
}
