import type { RequestState } from '@renderer/lib/useRequest';
import type { ReactNode } from 'react';

import { ErrorState } from './ErrorState';
import { SkeletonRows } from './Skeleton';

export interface LoadedProps<Data> {
  /** The result of `useRequest`. */
  request: RequestState<Data>;
  /** Shown until the first response arrives. It should be as large as the data, so that the page doesn't jump then. */
  skeleton?: ReactNode;
  /** Draws the data. If a later reload fails, the last data stays on the screen. */
  children: (data: Data) => ReactNode;
}

export function Loaded<Data>({ request, skeleton = <SkeletonRows />, children }: LoadedProps<Data>) {
  if (request.data !== undefined) return children(request.data);
  if (request.error) return <ErrorState message={request.error} onRetry={request.reload} />;
  return skeleton;
}
