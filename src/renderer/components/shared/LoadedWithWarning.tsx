import type { RequestState } from '@renderer/lib/useRequest';
import { Button, ErrorState, Notice, SkeletonRows } from '@renderer/ui';
import type { ReactNode } from 'react';

interface LoadedWithWarningProps<Data> {
  request: RequestState<Data>;
  /** The beginning of the error message, such as "Erro ao carregar histórico". */
  failure: string;
  children: (data: Data) => ReactNode;
}

/**
 * Draws a request's data. If a reload fails, the old data stays on the screen with a warning that it may be outdated.
 */
export function LoadedWithWarning<Data>({
  request: { data, error, reload },
  failure,
  children,
}: LoadedWithWarningProps<Data>) {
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
          O que aparece abaixo é da última atualização e pode ter mudado.
        </Notice>
      )}
      {children(data)}
    </>
  );
}
