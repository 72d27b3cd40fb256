import { OpeningHoursEditor } from '@renderer/components/shared/OpeningHoursEditor';
import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { checkTimes, readWeek, type WeekHours } from '@renderer/lib/opening-hours';
import { Button, toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { WEEKDAYS } from '@shared/types/opening-hours';
import { Copy } from 'lucide-react';
import { useState } from 'react';

import { Step } from './Step';

export function HoursStep({ onDone }: { onDone: () => void }) {
  const { invoke } = useIpc();
  // `readWeek(null)` returns the default hours.
  const [week, setWeek] = useState(readWeek(null));

  function applyMondayToAll() {
    setWeek(Object.fromEntries(WEEKDAYS.map((day) => [day, week.seg])) as WeekHours);
    toast.success('Horários aplicados a todos os dias!');
  }

  async function save() {
    if (!checkTimes(week)) return;
    const request = invoke(IpcChannel.RESTAURANT_UPDATE, { openingHours: JSON.stringify(week) });
    if (!(await orToast(request, 'Erro ao salvar horários'))) return;
    toast.success('Horários salvos!');
    onDone();
  }

  return (
    <Step
      title="Horário de Funcionamento"
      description="Defina o expediente para automatizar a disponibilidade do bot."
      action={
        <Button size="sm" icon={Copy} onClick={applyMondayToAll}>
          Aplicar Seg. a todos
        </Button>
      }
      footer={
        <Button variant="primary" size="lg" onClick={save}>
          Confirmar Horários
        </Button>
      }
    >
      <OpeningHoursEditor value={week} onChange={setWeek} />
    </Step>
  );
}
