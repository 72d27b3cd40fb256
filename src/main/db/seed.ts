import { restaurants, settings } from '@shared/db/schema';
import { type SettingKey, SETTINGS } from '@shared/settings';
import type { OpeningHours } from '@shared/types/opening-hours';

import { db } from './connection';
import { transaction } from './transaction';

const openUntil = (close: string) => ({ open: '11:00', close, active: true });

const OPENING_HOURS: OpeningHours = {
  seg: openUntil('22:00'),
  ter: openUntil('22:00'),
  qua: openUntil('22:00'),
  qui: openUntil('22:00'),
  sex: openUntil('22:00'),
  sab: openUntil('23:00'),
  dom: openUntil('23:00'),
};

/**
 * At the first start, these settings' default values are stored, so that a later version with other defaults doesn't
 * change them.
 */
const FIRST_SETTINGS: SettingKey[] = [
  'zarnzap_receive_port',
  'zarnzap_send_port',
  'auto_print_on_confirm',
  'kitchen_alert_minutes',
  'notification_sounds',
  'ai_provider',
  'backup_auto',
  'backup_keep_days',
];

/**
 * Fills a new database with the first settings and one restaurant record, still without a name, because every screen
 * needs that record.
 */
export async function runSeed(): Promise<void> {
  if (db.select({ id: restaurants.id }).from(restaurants).limit(1).get()) return;
  transaction(() => {
    db.insert(restaurants)
      .values({
        name: '',
        cnpj: '',
        phone: '',
        address: '',
        openingHours: JSON.stringify(OPENING_HOURS),
        welcomeMessage: 'Olá! Bem-vindo ao nosso restaurante. Como posso te ajudar hoje?',
        farewellMessage: 'Vi aqui que seu pedido foi entregue, agradecemos a preferência e bom apetite!',
        acceptedPayments: JSON.stringify(['pix', 'cash', 'credit', 'debit']),
      })
      .run();
    for (const key of FIRST_SETTINGS) {
      db.insert(settings)
        .values({ key, value: JSON.stringify(SETTINGS[key].byDefault) })
        .onConflictDoNothing()
        .run();
    }
  });
  console.log('Seed completed.');
}
