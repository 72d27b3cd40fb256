import { isDesktop } from './desktop';

const MEDIA_SCHEME = 'media://';

/**
 * Returns the URL at which this page can load a stored picture. The stored `reference` is
 * "media://images/products/a.jpg", in older data a file path, or already a URL. Without a reference, the result is an
 * empty string.
 */
export function resolveImageUrl(reference: string | null | undefined): string {
  if (!reference) return '';
  if (/^(http|data:)/.test(reference)) return reference;
  const path = reference.replaceAll('\\', '/').replace(MEDIA_SCHEME, '');
  if (isDesktop()) return `/media/${path.split('/').map(encodeURIComponent).join('/')}`;
  return `/api/images/products/${encodeURIComponent(path.split('/').at(-1)!)}`;
}
