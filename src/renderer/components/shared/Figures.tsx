import type { RequestState } from '@renderer/lib/useRequest';
import { Button, ErrorState, Notice, SkeletonRows } from '@renderer/ui';
import type { ReactNode } from 'react';

interface FiguresProps<Data> {
  request: RequestState<Data>;
  /** What has failed when they can't be read. */
  failure: string;
  children: (data: Data) => ReactNode;
}

/** Loads what somebody relies on. Older figures stay when they can't be read again, but never pass for new ones. */
export function Figures<Data>({ request: { data, error, reload }, failure, children }: FiguresProps<Data>) {
  if (data === undefined) {
    return error ? <ErrorState message={`${failure}: ${error}`} onRetry={reload} /> : <SkeletonRows />;
  }
  return (
    <>
      {error && (
        <Notice
          tone="danger"
          title={`${failure}: ${error}`}
          action={
            <Button size="sm" onClick={reload}>
              Tentar novamente
            </Button>
          }
          className="mb-5"
        >
          O que está abaixo é da última leitura.
        </Notice>
      )}
      {children(data)}
    </>
  );
}
