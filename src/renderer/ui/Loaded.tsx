import type { RequestState } from '@renderer/lib/useRequest';
import type { ReactNode } from 'react';

import { ErrorState } from './ErrorState';
import { SkeletonRows } from './Skeleton';

export interface LoadedProps<Data> {
  /** What `useRequest` returned. */
  request: RequestState<Data>;
  /** Stands in while the first answer is on its way, in the size of what will come. */
  skeleton?: ReactNode;
  /** Draws the data. A later reading that fails leaves it on the screen. */
  children: (data: Data) => ReactNode;
}

/** The three faces of something that is loaded: on its way, failed, there. */
export function Loaded<Data>({ request, skeleton = <SkeletonRows />, children }: LoadedProps<Data>) {
  if (request.data !== undefined) return children(request.data);
  if (request.error) return <ErrorState message={request.error} onRetry={request.reload} />;
  return skeleton;
}
