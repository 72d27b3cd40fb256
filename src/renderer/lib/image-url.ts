import { isDesktop } from './desktop';

const MEDIA_SCHEME = 'media://';

/**
 * Returns the URL of a stored picture, such as "media://images/products/a.jpg". In older data, `reference` is a file
 * path.
 */
export function resolveImageUrl(reference: string | null | undefined): string {
  if (!reference) return '';
  if (/^(http|data:)/.test(reference)) return reference;
  const path = reference.replaceAll('\\', '/').replace(MEDIA_SCHEME, '');
  if (isDesktop()) return `/media/${path.split('/').map(encodeURIComponent).join('/')}`;
  return `/api/images/products/${encodeURIComponent(path.split('/').at(-1)!)}`;
}
