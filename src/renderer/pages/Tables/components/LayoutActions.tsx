import { useMayManage } from '@renderer/lib/useMayManage';
import { Button } from '@renderer/ui';

import type { useFloorLayout } from '../useFloorLayout';

interface LayoutActionsProps {
  layout: ReturnType<typeof useFloorLayout>;
  /** Puts all tables in rows, as a start for arranging them by hand. */
  onArrange: () => void;
  onStop: () => unknown;
}

export function LayoutActions({ layout, onArrange, onStop }: LayoutActionsProps) {
  const mayManage = useMayManage();
  if (!mayManage) return null;
  if (!layout.isEditing) return <Button onClick={layout.start}>Editar Layout</Button>;
  return (
    <>
      <Button onClick={onArrange}>Organizar</Button>
      <Button onClick={onStop}>Cancelar</Button>
      <Button variant="primary" disabled={!layout.hasChanged} onClick={async () => (await layout.save()) && onStop()}>
        Salvar Layout
      </Button>
    </>
  );
}
