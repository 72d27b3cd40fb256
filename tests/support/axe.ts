import axe from 'axe-core';
import type { Page } from 'puppeteer-core';

/** The accessibility problems of the page as it is now: `expect(await findBarriers(page)).toEqual([])`. */
export async function findBarriers(page: Page): Promise<string[]> {
  // Waits for animations to end: a text that is still fading in would fail the contrast check.
  await page.evaluate(async () => {
    const ending = document.getAnimations().filter(({ effect }) => effect?.getComputedTiming().endTime !== Infinity);
    await Promise.allSettled(ending.map((animation) => animation.finished));
  });
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(axe.source);
  const { violations } = (await page.evaluate('axe.run({ resultTypes: ["violations"] })')) as axe.AxeResults;
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, help, nodes }) => nodes.map(({ html }) => `${id}: ${help}: ${html.slice(0, 200)}`));
}
