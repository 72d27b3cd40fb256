import { isDesktop } from './desktop';

const MEDIA_SCHEME = 'media://';

/**
 * Returns the URL at which this page can load a stored picture, or an empty string if there is no picture. The stored
 * `reference` looks like "media://images/products/a.jpg". In older data, it is a file path. It can also be a complete
 * URL, which is returned unchanged.
 */
export function resolveImageUrl(reference: string | null | undefined): string {
  if (!reference) return '';
  if (/^(http|data:)/.test(reference)) return reference;
  const path = reference.replaceAll('\\', '/').replace(MEDIA_SCHEME, '');
  if (isDesktop()) return `/media/${path.split('/').map(encodeURIComponent).join('/')}`;
  return `/api/images/products/${encodeURIComponent(path.split('/').at(-1)!)}`;
}
