import { readFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';

import { serveStatic } from '@hono/node-server/serve-static';
import { appFolder, isPackaged, userDataFolder } from '@main/config/paths';
import { PICTURE_POLICY } from '@main/config/picture-policy';
import { type Context, Hono } from 'hono';
import { proxy } from 'hono/proxy';

const DEVELOPMENT_PAGES = 'http://127.0.0.1:5183';
/** Each app's page: the files of its build lie beside it. */
const APPS = {
  comanda: { build: 'zarncomanda', page: '/comanda.html' },
  pdvremoto: { build: 'renderer', page: '/index.html' },
};
/** The build names a file by its content: under the same name it never changes. */
const NAMED_BY_CONTENT = /-[\w-]{8}\.\w+$/;

/** The waiters' app under /comanda/, the remote counter and the kitchen under /pdvremoto/. */
export function pages(builds = join(appFolder, 'dist')): Hono {
  const app = new Hono();
  // Without the last slash a page would look for its files in the wrong place. The route after "#" stays.
  app.get('/', (c) => c.redirect('/comanda/'));
  for (const name of Object.keys(APPS)) app.get(`/${name}`, (c) => c.redirect(`/${name}/`));

  if (!isPackaged)
    return app.get('*', (c) => proxy(`${DEVELOPMENT_PAGES}${find(c.req.path).file}${new URL(c.req.url).search}`));
  return app.get(
    '*',
    serveStatic({
      root: builds,
      rewriteRequestPath(path) {
        const { build, file } = find(path);
        return `/${build}${file}`;
      },
      onFound: (path, c) => {
        c.header('Content-Security-Policy', PICTURE_POLICY);
        c.header('Cache-Control', NAMED_BY_CONTENT.test(path) ? 'public, max-age=31536000, immutable' : 'no-cache');
      },
    }),
  );
}

/** "/comanda/assets/a.js" is "/assets/a.js" of its build; what names no file is a route of the app's page. */
function find(path: string): { build: string; file: string } {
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
/** Older pictures have no extension. What is none of these is saved instead of shown. */
const JPEG = /^(\.jpe?g)?$/i;

/** A picture of the menu or a file of a chat, by its file's name alone. */
export async function sendImage(c: Context): Promise<Response> {
  const name = c.req.param('name') ?? '';
  // Names of folders, and whatever leads out of them, name no picture.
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
