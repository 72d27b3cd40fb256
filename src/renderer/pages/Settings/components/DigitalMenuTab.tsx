import { orToast, useIpc, useRequest } from '@renderer/lib';
import { Button, Card, Loaded } from '@renderer/ui';
import type { DigitalMenuCoupon, DigitalMenuNotice } from '@shared/schemas/promotions';
import { IpcChannel } from '@shared/types/ipc.types';
import { Bike } from 'lucide-react';
import { useNavigate } from 'react-router';

import { syncWebMenu } from '../sync-web-menu';
import { tabPath } from '../tab-path';
import { Coupons } from './digital-menu/Coupons';
import { MenuAddress } from './digital-menu/MenuAddress';
import { Notices } from './digital-menu/Notices';

/** The public side of the restaurant: where its web menu is, and what draws customers there. */
export default function DigitalMenuTab() {
  const { invoke } = useIpc();
  const navigate = useNavigate();
  // Each list is saved as a whole: one that couldn't be read must not look empty, or the next save would empty it.
  const coupons = useRequest(IpcChannel.DIGITAL_MENU_GET_COUPONS, []);
  const notices = useRequest(IpcChannel.DIGITAL_MENU_GET_NOTIFICATIONS, []);

  async function saveCoupons(list: DigitalMenuCoupon[]): Promise<boolean> {
    const saved = await orToast(invoke(IpcChannel.DIGITAL_MENU_SAVE_COUPONS, list), 'Erro ao salvar cupons');
    if (!saved) return false;
    coupons.setData(() => list);
    void syncWebMenu('Cupons salvos', 'Cupons salvos e sincronizados com a nuvem!');
    return true;
  }

  async function saveNotices(list: DigitalMenuNotice[]): Promise<boolean> {
    const request = invoke(IpcChannel.DIGITAL_MENU_SAVE_NOTIFICATIONS, list);
    if (!(await orToast(request, 'Erro ao salvar notificações'))) return false;
    notices.setData(() => list);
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
              {(noticeList) => <Notices notices={noticeList} coupons={couponList} onSave={saveNotices} />}
            </Loaded>
            <Coupons coupons={couponList} onSave={saveCoupons} />
          </>
        )}
      </Loaded>
    </div>
  );
}
