import { afterCommit, db, transaction } from '@main/db';
import type { CloudLink, MenuChoice } from '@shared/channels/auth';
import { categories } from '@shared/db/schema';
import type { CloudAccount } from '@shared/schemas/cloud-account';

import { cloudAccountService } from '../cloud-account.service';
import type { SignInReply } from '../cloud/central-server';
import { fillGapsFromCloud, restoreFromCloud } from '../cloud/restore';
import { loggerService } from '../logger.service';
import { connectedOutlets } from '../outlets';
import { enqueueMenuFor } from '../sync/sync-queue';
import { storeLostPictures } from '../web-menu/lost-pictures';

export function linkAccount(reply: SignInReply, choice?: MenuChoice): CloudLink {
  const known = cloudAccountService.getStoreData();
  if (known?.token && !choice) {
    if (cloudAccountService.isOwnAccount(reply)) {
      connectAccount(reply);
      storeLostPictures(reply);
    } else loggerService.warn('Auth', 'O restaurante continua na conta em que já está: esta é de outra pessoa.');
    return 'connected';
  }
  const menu = choice ?? (hasMenu() ? 'local' : 'cloud');
  // Lets the owner choose a menu first, because connecting the account now would replace the cloud's menu with this
  // computer's.
  if (!choice && menu === 'local' && carriesMenu(reply)) return 'two-menus';
  try {
    transaction(() => {
      connectAccount(reply);
      if (menu === 'local' || !reply.digitalMenuConfig) {
        fillGapsFromCloud(reply);
        enqueueMenuFor('digital_menu'); // the account may not have this computer's menu yet
        return;
      }
      loggerService.info('Auth', 'Importando configurações do restaurante e cardápio digital do servidor...');
      restoreFromCloud(reply);
      loggerService.info('Auth', 'Restauração do cardápio digital e restaurante concluída com sucesso!');
    });
    return 'connected';
  } catch (error) {
    loggerService.error('Auth', 'O cardápio da nuvem não pôde ser trazido', error);
    return 'unreadable-menu';
  }
}

function connectAccount(reply: SignInReply): void {
  cloudAccountService.saveStoreData(accountOf(reply));
  afterCommit(() => {
    for (const { accountConnected } of connectedOutlets()) {
      accountConnected?.().catch((error: unknown) => loggerService.warn('Auth', 'Uma loja não foi encontrada', error));
    }
  });
}

const hasMenu = (): boolean => db.select({ id: categories.id }).from(categories).limit(1).get() !== undefined;

/** True if the account has a menu. An unreadable menu counts, too, because it may still be repaired. */
const carriesMenu = ({ digitalMenuConfig, digitalMenuCategories: menu }: SignInReply): boolean =>
  Boolean(digitalMenuConfig && menu) && !(Array.isArray(menu) && menu.length === 0);

/**
 * Returns the account's data without the menu, because the menu is stored in tables of its own.
 */
function accountOf(reply: SignInReply): CloudAccount {
  const account: CloudAccount = { ...reply };
  delete account.digitalMenuConfig;
  delete account.digitalMenuCategories;
  return account;
}
