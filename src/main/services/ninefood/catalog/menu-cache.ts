import type { SyncEntityType } from '@shared/types/values';

import { MenuCache } from '../../marketplaces/catalogue/menu-cache';
import { fetchReadableMenu } from './client';
import { MatchedMenu } from './matched-menu';

/** 99Food's menu, read once for several changes in a row. */
export class NinefoodMenuCache extends MenuCache<MatchedMenu> {
  constructor() {
    super(async () => new MatchedMenu(await fetchReadableMenu()));
  }

  /**
   * Like `read`, but throws if a part of 99Food's menu can't be read. Dishes in that part would seem to be missing at
   * 99Food.
   */
  async readWhole(): Promise<MatchedMenu> {
    const menu = await this.read();
    if (menu.partialReadError) throw menu.partialReadError;
    return menu;
  }

  /** Updates the cached menu after an entry was put on sale (1) or off sale (2). */
  async noteStatus(type: SyncEntityType, id: string, status: 1 | 2): Promise<void> {
    const entry = (await this.latest)?.findById(type, id);
    if (entry) entry.status = status;
  }
}
