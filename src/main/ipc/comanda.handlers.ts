/*
 * Controls the waiters' server and the list of team members. Changes run through `attempt`, so an
 * error is logged and answered with `success: false`, which the caller must check. Reading the
 * configuration or the list has no such wrapper, so there an error is thrown.
 */
import { IpcChannel } from '@shared/types/ipc.types';

import { teamService } from '../services/team.service';
import { waiterService } from '../services/waiter.service';
import { attempt } from './attempt';
import { handle } from './register';

/**
 * Errors from the server and from the team list are logged under this one name.
 */
const MODULE = 'ZarnComanda';

export function registerComandaHandlers(): void {
  handle(IpcChannel.COMANDA_START, () => attempt(MODULE, 'Failed to start Comanda', () => waiterService.switchOn()));
  handle(
    IpcChannel.COMANDA_STOP,
    () => attempt(MODULE, 'Failed to stop Comanda', () => waiterService.switchOff()),
    // Only this computer's own windows may stop the waiters' server, so that no phone on the network can switch it off.
    'window',
  );
  handle(IpcChannel.COMANDA_GET_CONFIG, () => waiterService.getConfig());

  handle(IpcChannel.COMANDA_LIST_WAITERS, () => teamService.list());
  // The error text for staff comes from the exception; the text given here goes to the log.
  handle(IpcChannel.COMANDA_ADD_WAITER, (_window, member) =>
    attempt(MODULE, 'Erro ao adicionar membro da equipe', () => teamService.add(member)),
  );
  handle(IpcChannel.COMANDA_UPDATE_WAITER, (_window, change) =>
    attempt(MODULE, 'Erro ao alterar membro da equipe', () => teamService.change(change)),
  );
  handle(IpcChannel.COMANDA_REMOVE_WAITER, (_window, id) =>
    attempt(MODULE, 'Erro ao remover membro da equipe', () => teamService.remove(id)),
  );
}
