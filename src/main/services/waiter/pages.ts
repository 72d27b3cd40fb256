import { readFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';

import { serveStatic } from '@hono/node-server/serve-static';
import { appFolder, isPackaged, userDataFolder } from '@main/config/paths';
import { PICTURE_POLICY } from '@main/config/picture-policy';
import { type Context, Hono } from 'hono';
import { proxy } from 'hono/proxy';

const DEVELOPMENT_PAGES = 'http://127.0.0.1:5183';
/** The web apps: the folder of each one's build, and the HTML page in it. */
const APPS = {
  comanda: { build: 'zarncomanda', page: '/comanda.html' },
  pdvremoto: { build: 'renderer', page: '/index.html' },
};
/**
 * Matches files with a hash of their content in the name, such as `main-Ab12_cd3.js`. Browsers may cache them, because
 * they never change.
 */
const NAMED_BY_CONTENT = /-[\w-]{8}\.\w+$/;

/**
 * Serves two web apps to browsers: the waiters' app under /comanda/, and the point of sale with the kitchen board under
 * /pdvremoto/.
 */
export function pages(builds = join(appFolder, 'dist')): Hono {
  const app = new Hono();
  app.get('/', (c) => c.redirect('/comanda/'));
  // The address of a page must end in a slash, because the page loads its files from relative paths.
  for (const name of Object.keys(APPS)) app.get(`/${name}`, (c) => c.redirect(`/${name}/`));

  if (!isPackaged)
    return app.get('*', (c) => proxy(`${DEVELOPMENT_PAGES}${locate(c.req.path).file}${new URL(c.req.url).search}`));
  return app.get(
    '*',
    serveStatic({
      root: builds,
      rewriteRequestPath(path) {
        const { build, file } = locate(path);
        return `/${build}${file}`;
      },
      onFound: (path, c) => {
        c.header('Content-Security-Policy', PICTURE_POLICY);
        c.header('Cache-Control', NAMED_BY_CONTENT.test(path) ? 'public, max-age=31536000, immutable' : 'no-cache');
      },
    }),
  );
}

/** Maps "/comanda/assets/a.js" to "/assets/a.js" in that app's build, and "/comanda/" to the app's page. */
function locate(path: string): { build: string; file: string } {
  const [, name = 'comanda', file = path] = /^\/(comanda|pdvremoto)(\/.*)$/.exec(path) ?? [];
  const { build, page } = APPS[name as keyof typeof APPS];
  return { build, file: file.includes('.') || file.startsWith('/@') ? file : page };
}

const IMAGE_FOLDERS = ['images/products', 'images/categories', 'images/logos', 'products', 'media', 'menu_images'];
const FILE_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.gif': 'image/gif',
  '.ogg': 'audio/ogg',
  '.mp3': 'audio/mpeg',
  '.m4a': 'audio/mp4',
  '.wav': 'audio/wav',
  '.pdf': 'application/pdf',
};
/**
 * Matches the file extension of a JPEG picture. The extension may be empty, because older versions of ZarnFood saved
 * JPEG pictures without one.
 */
const JPEG = /^(\.jpe?g)?$/i;

/** Sends a picture of the menu or a file of a chat. The request has only its file name, so all folders are searched. */
export async function sendImage(c: Context): Promise<Response> {
  const name = c.req.param('name') ?? '';
  // Refuses names that lead to another folder, such as "../secrets.json".
  const isFileName = name === basename(name) && !/^\.{0,2}$|[\\\0]/.test(name);
  for (const folder of isFileName ? IMAGE_FOLDERS : []) {
    const bytes = await readFile(join(userDataFolder, folder, name)).catch(() => undefined);
    if (!bytes) continue;
    const extension = extname(name).toLowerCase();
    const type = FILE_TYPES[extension] ?? (JPEG.test(extension) ? 'image/jpeg' : 'application/octet-stream');
    return c.body(new Uint8Array(bytes), 200, { 'Content-Type': type, 'Cache-Control': 'public, max-age=86400' });
  }
  return c.body(null, 204);
}
