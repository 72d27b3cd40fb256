/*
 * Loads the coupons and the notices of the web menu and saves single changes to them. Both save
 * functions follow the same path: send the change, reload the list, start a sync of the web menu.
 * The notices need the coupons as well, so neither editor appears until the coupons are loaded,
 * while the coupons don't wait for the notices.
 */
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { Button, Card, Loaded } from '@renderer/ui';
import type { DigitalMenuCoupon, DigitalMenuNotice } from '@shared/schemas/promotions';
import { IpcChannel } from '@shared/types/ipc.types';
import type { EntryChange } from '@shared/utils/changes';
import { Bike } from 'lucide-react';
import { useNavigate } from 'react-router';

import { syncWebMenu } from '../sync-web-menu';
import { tabPath } from '../tab-path';
import { Coupons } from './digital-menu/Coupons';
import { MenuAddress } from './digital-menu/MenuAddress';
import { Notices } from './digital-menu/Notices';

/** The settings of the web menu: its link, its coupons and the notices that it shows to customers. */
export default function DigitalMenuTab() {
  const { invoke } = useIpc();
  const navigate = useNavigate();
  const coupons = useRequest(IpcChannel.DIGITAL_MENU_GET_COUPONS, [], { reloadOn: ['settings:updated'] });
  const notices = useRequest(IpcChannel.DIGITAL_MENU_GET_NOTIFICATIONS, [], { reloadOn: ['settings:updated'] });

  async function saveCoupon(change: EntryChange<DigitalMenuCoupon>): Promise<boolean> {
    // The request takes a list of changes, so the single one is wrapped in an array. The rest of
    // the coupons aren't sent along.
    const request = invoke(IpcChannel.DIGITAL_MENU_SAVE_COUPONS, [change], 'changes');
    // `false` tells the caller that the save failed; there is then no reload and no sync.
    if (!(await orToast(request, 'Erro ao salvar cupons'))) return false;
    await coupons.reload();
    // Not awaited, so the editor gets its `true` as soon as the list is reloaded, and a failed
    // sync doesn't turn the save into a failure.
    void syncWebMenu('Cupons salvos', 'Cupons salvos e sincronizados com a nuvem!');
    return true;
  }

  async function saveNotice(change: EntryChange<DigitalMenuNotice>): Promise<boolean> {
    const request = invoke(IpcChannel.DIGITAL_MENU_SAVE_NOTIFICATIONS, [change], 'changes');
    if (!(await orToast(request, 'Erro ao salvar notificações'))) return false;
    // Awaited, so that the notices have been requested again by the time the caller gets `true`.
    await notices.reload();
    void syncWebMenu('Notificações e promoções salvas', 'Notificações e promoções salvas na nuvem!');
    return true;
  }

  return (
    <div className="flex flex-col gap-5">
      <MenuAddress />
      <Card
        title="Taxas e Regras de Entrega"
        actions={
          <Button icon={Bike} onClick={() => void navigate(tabPath('Operações'))}>
            Configurar em Operações
          </Button>
        }
      >
        <p>
          O modelo de frete (Taxa Fixa, Por Distância/KM ou Por Bairro), alcance máximo e frete grátis agora são
          configurados na aba <strong>Operações</strong>.
        </p>
      </Card>
      <Loaded request={coupons}>
        {(couponList) => (
          <>
            <Loaded request={notices}>
              {(noticeList) => <Notices notices={noticeList} coupons={couponList} onSave={saveNotice} />}
            </Loaded>
            <Coupons coupons={couponList} onSave={saveCoupon} />
          </>
        )}
      </Loaded>
    </div>
  );
}
