/*
 * Runs the migration of stored file paths on real rows and real files, then compares both with
 * what they were. A test writes a file with keepFile, stores its path in a table or setting in an
 * old notation, and migrates, for products through repairProductPictures. The migration logs its
 * errors instead of throwing them, so the tests judge it by the rows and files it leaves.
 */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { userDataFolder } from '@main/config/paths';
import { resolvePhysicalPath } from '@main/utils/media';
import { categories, messages, products, restaurants } from '@shared/db/schema';
import { freshDatabase } from '@tests/support/database';
import { beforeEach, expect, test } from 'vitest';

import { db, migrateAbsolutePathsToRelative, sqlite } from '.';
import { readSetting, writeSetting } from './settings';

beforeEach(freshDatabase);

/**
 * The content defaults to the name, so files with different names are merged only if a test gives
 * them equal content.
 */
function keepFile(name: string, content = name): string {
  const file = join(userDataFolder, name);
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
  return file;
}

/** Adds products with these picture paths, runs the migration, and returns the paths after it. */
function repairProductPictures(...imagePaths: string[]): (string | null)[] {
  const { id: categoryId } = db.insert(categories).values({ name: 'Pizzas' }).returning().get();
  for (const imagePath of imagePaths)
    db.insert(products).values({ categoryId, name: 'Pizza', price: 1, imagePath }).run();
  migrateAbsolutePathsToRelative();
  return productPictures();
}

const productPictures = () =>
  db
    .select()
    .from(products)
    .all()
    .map(({ imagePath }) => imagePath);

test('the migration of picture paths stores equal pictures as one file', () => {
  const one = keepFile('products/1.JPEG', 'pizza');
  const two = keepFile('products/2.jpg', 'pizza');
  // The last two references name the same file in different notations. The extension .JPEG is
  // stored as .jpg, so all three rows end at one hash name.
  const references = repairProductPictures(one, `media://${two}`, 'media://products/2.jpg');
  expect(new Set(references).size).toBe(1);
  expect(references[0]).toMatch(/^media:\/\/images\/products\/[0-9a-f]{32}\.jpg$/);
  expect(existsSync(resolvePhysicalPath(references[0]))).toBe(true);
  expect([one, two].filter((file) => existsSync(file))).toEqual([]);
});

test('the migration of picture paths changes nothing when it runs a second time', () => {
  // After this first run, the file has a hash name inside the store, so the second run returns the
  // same reference without writing or deleting.
  const references = repairProductPictures(keepFile('products/1.jpg'));
  const files = readdirSync(userDataFolder, { recursive: true });
  migrateAbsolutePathsToRelative();
  expect(productPictures()).toEqual(references);
  expect(readdirSync(userDataFolder, { recursive: true })).toEqual(files);
});

test.each([
  'https://example.com/pizza.jpg',
  'data:image/png;base64,AAAA',
  '/elsewhere/pizza.jpg',
  'D:\\Fotos\\pizza.jpg',
  'media://products/missing.jpg',
  'media://backups/torvane_backup_2026-01-01_06-00.db.gz', // a backup isn't a picture
])(
  'the migration to relative picture paths leaves a path unchanged if the data folder has no such picture: %s',
  (reference) => {
    // This file does exist, so only its extension .gz, which isn't among the picture extensions,
    // keeps it from being moved into the store.
    const backup = keepFile('backups/torvane_backup_2026-01-01_06-00.db.gz');
    expect(repairProductPictures(reference)).toEqual([reference]);
    expect(existsSync(backup)).toBe(true);
  },
);

test('the migration of picture paths keeps the logo’s old file if the AI attendant still uses it as a menu picture', () => {
  const photo = keepFile('menu_images/menu.png');
  writeSetting('ai_menu_images', [photo, 'menu_images/other.png']);
  db.update(restaurants).set({ logoPath: photo }).run();
  migrateAbsolutePathsToRelative();
  expect(db.select().from(restaurants).get()?.logoPath).toMatch(/^media:\/\/images\/logos\/[0-9a-f]{32}\.png$/);
  expect(readSetting('ai_menu_images')).toEqual([join('menu_images', 'menu.png'), 'menu_images/other.png']);
  // The logo no longer needs the old file, but its name menu.png still occurs in the settings,
  // which stops the deletion.
  expect(existsSync(photo)).toBe(true);
});

test('the migration of picture paths also turns the absolute path of a voice message into a relative one', () => {
  sqlite.exec(
    "INSERT INTO customers (id, phone) VALUES (1, '1'); INSERT INTO conversations (id, customer_id) VALUES (1, 1)",
  );
  const mediaPath = keepFile('media/voice.ogg');
  db.insert(messages).values({ conversationId: 1, direction: 'in', content: '', mediaPath }).run();
  migrateAbsolutePathsToRelative();
  expect(db.select().from(messages).get()?.mediaPath).toBe(join('media', 'voice.ogg'));
});

test("the migration of picture paths keeps the old picture files if it can't store the new paths", () => {
  const file = keepFile('products/3.jpg');
  db.update(restaurants).set({ logoPath: 'media://products/3.jpg' }).run();
  // The logo is the last place to be updated, so the product's row has already changed when the
  // trigger aborts. The rollback must restore it, and no file may be deleted.
  sqlite.exec(
    `CREATE TRIGGER refuse BEFORE UPDATE OF logo_path ON restaurants BEGIN SELECT RAISE(ABORT, 'refused'); END`,
  );
  const references = repairProductPictures('media://products/3.jpg');
  // Dropped before the expectations, so that a failing one can't leave the trigger behind.
  sqlite.exec('DROP TRIGGER refuse');
  expect(references).toEqual(['media://products/3.jpg']);
  expect(existsSync(file)).toBe(true);
});
