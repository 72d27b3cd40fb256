/*
 * Shows the team in a list and opens one dialog for both adding and editing a member. The state
 * holds which dialog is open, as an id rather than a member, and the member itself is looked up in
 * the loaded list at each render. Deletion asks for confirmation first, and both saving and
 * deleting end with a reload of that list.
 */
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { useConfirmStore } from '@renderer/stores/confirm-store';
import { Badge, Button, Card, EmptyState, IconButton, Loaded, toast } from '@renderer/ui';
import type { TeamMember } from '@shared/channels/comanda';
import { IpcChannel } from '@shared/types/ipc.types';
import { Plus, Trash2, Users } from 'lucide-react';
import { useState } from 'react';

import { roleLabel, TeamMemberModal } from './TeamMemberModal';

/** Lists the team members, who sign in to ZarnFood with a PIN. */
export default function ComandaTab() {
  const { invoke } = useIpc();
  const confirm = useConfirmStore((store) => store.confirm);
  const team = useRequest(IpcChannel.COMANDA_LIST_WAITERS, [], { reloadOn: ['team:updated'] });
  // A number is the id of the member being edited, 'new' opens the dialog without a member, and
  // null means that no dialog is open.
  const [edited, setEdited] = useState<number | 'new' | null>(null);
  // For 'new' and null this finds nothing, because the ids are numbers. A reload of `team` gives
  // the dialog the member's new data, which a copy in the state would miss.
  const editedMember = team.data?.find(({ id }) => id === edited);

  async function remove({ id, name }: TeamMember) {
    const confirmed = await confirm({
      title: 'Deseja realmente remover este usuário da equipe?',
      description: name,
      confirmText: 'Remover',
      variant: 'danger',
    });
    // `||` stops at a refusal, so the request is sent after a confirmation and not otherwise. A
    // refusal and a failed request both leave the list as it is.
    if (!confirmed || !(await orToast(invoke(IpcChannel.COMANDA_REMOVE_WAITER, id), 'Erro ao remover usuário'))) return;
    toast.success('Usuário removido');
    await team.reload();
  }

  return (
    <Card
      title="Equipe & Acessos"
      actions={
        <Button icon={Plus} variant="primary" onClick={() => setEdited('new')}>
          Adicionar Usuário
        </Button>
      }
    >
      <Loaded request={team}>
        {(members) =>
          members.length === 0 ? (
            <EmptyState
              icon={Users}
              title="Nenhum membro da equipe cadastrado"
              description="Cadastre garçons, caixas ou gerentes para acessarem o PDV Remoto e Comandas."
            />
          ) : (
            <ul className="divide-line divide-y">
              {members.map((member) => (
                <Member
                  key={member.id}
                  member={member}
                  onEdit={() => setEdited(member.id)}
                  onRemove={() => remove(member)}
                />
              ))}
            </ul>
          )
        }
      </Loaded>
      {/* `editedMember` is undefined once another window has removed the member. The dialog then closes, because saving
          would add the member again. */}
      {(edited === 'new' || editedMember) && (
        <TeamMemberModal member={editedMember} onClose={() => setEdited(null)} onSaved={team.reload} />
      )}
    </Card>
  );
}

interface MemberProps {
  member: TeamMember;
  onEdit: () => void;
  onRemove: () => void;
}

/**
 * The circle shows the first letter of the name in upper case, so "ana" gives "A". For an empty
 * name `charAt(0)` returns an empty string, and "?" is shown instead.
 */
function Member({ member: { name, role, active }, onEdit, onRemove }: MemberProps) {
  return (
    <li className="flex items-center gap-3 py-2.5">
      <span
        aria-hidden
        className="bg-brand/10 text-brand flex size-11 shrink-0 items-center justify-center rounded-full text-lg font-bold"
      >
        {name.charAt(0).toUpperCase() || '?'}
      </span>
      <div className="min-w-0 flex-1">
        <p className="flex flex-wrap items-center gap-x-2">
          <span className="min-w-0 font-semibold wrap-break-word">{name}</span>
          {!active && <Badge>Inativo</Badge>}
        </p>
        <p className="text-muted text-sm">{roleLabel(role)}</p>
      </div>
      <Button size="sm" aria-label={`Editar ${name}`} onClick={onEdit}>
        Editar
      </Button>
      <IconButton icon={Trash2} label={`Remover ${name}`} variant="danger" onClick={onRemove} />
    </li>
  );
}
