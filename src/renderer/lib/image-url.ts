import { isDesktop } from './desktop';

const MEDIA_SCHEME = 'media://';

/**
 * Returns the URL of a stored picture. `reference` is a text such as "media://images/products/a.jpg", a complete URL,
 * or a file path in older data.
 */
export function resolveImageUrl(reference: string | null | undefined): string {
  if (!reference) return '';
  if (/^(http|data:)/.test(reference)) return reference;
  const path = reference.replaceAll('\\', '/').replace(MEDIA_SCHEME, '');
  if (isDesktop()) return `/media/${path.split('/').map(encodeURIComponent).join('/')}`;
  return `/api/images/products/${encodeURIComponent(path.split('/').at(-1)!)}`;
}
