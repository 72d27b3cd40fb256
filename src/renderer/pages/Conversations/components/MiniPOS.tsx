/*
 * Lets staff build, price and finish the order of one chat. The cart and the order draft live in
 * the chat's session in the conversation store; this component keeps only what is open and whether
 * loading failed. Each edit reads the latest session, derives a new cart or draft and hands it to
 * `updateSession`, and `readOrder` turns the session back into the order on screen. Finishing goes
 * from the action buttons through the payment dialog to `sell`, which records the sale and then
 * clears the session. Once the order has an id, editing is locked.
 */
import { Amount, Total } from '@renderer/components/Orders/Amounts';
import { repeatChange } from '@renderer/components/Orders/change-notice';
import { type CloseBillResult, PaymentModal } from '@renderer/components/Orders/PaymentModal';
import { addLine, type CartLine, changeLine } from '@renderer/components/Sale/cart';
import { useOptions } from '@renderer/components/Sale/useOptions';
import { formatCurrency, orToast, useIpc, useRequest } from '@renderer/lib';
import { requestIds } from '@renderer/lib/request-ids';
import { useConversationStore } from '@renderer/stores/conversation-store';
import { Button, EmptyState, ErrorState, IconButton, LoadingScreen, toast } from '@renderer/ui';
import type { AiSession, OrderDraft } from '@shared/channels/ai';
import type { ConversationEntry } from '@shared/channels/conversations';
import { IpcChannel } from '@shared/types/ipc.types';
import { lineTotal } from '@shared/utils/order-totals';
import { CircleCheck, Plus, ShoppingCart } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';

import { finalizeRequest, readLines, readOrder } from '../chat-order';
import { AddressPickerModal } from './AddressPickerModal';
import { CartItem } from './CartItem';
import { OrderActions } from './OrderActions';
import { OrderDetails } from './OrderDetails';
import { ProductPicker } from './ProductPicker';

/**
 * What is open on top of the cart. One value instead of three flags means that two of them can't
 * be open at once.
 */
type Opened = 'products' | 'address' | 'payment';

/**
 * Holds one id maker per chat, outside the component, so that it outlives unmounting and a switch
 * to another chat. A repeated attempt at the same chat's sale therefore goes through the same
 * maker. The entry is removed once the sale is done and the cart cleared.
 */
const saleIdsByChat = new Map<number, ReturnType<typeof requestIds>>();

/**
 * A small sale screen beside the chat. Staff and the AI attendant fill the same cart, and each sees what the other
 * changes.
 */
export function MiniPOS({ conversation }: { conversation: ConversationEntry }) {
  const { id, customerId } = conversation;
  const { invoke } = useIpc();
  const fetchSession = useConversationStore((state) => state.fetchSession);
  const updateSession = useConversationStore((state) => state.updateSession);
  const clearSession = useConversationStore((state) => state.clearSession);
  // The store holds one active session, that of the selected chat. The value is used for drawing,
  // while the edit functions read the store again through `sessionOf`, because this one can be out
  // of date after a wait.
  const session = useConversationStore((state) => state.activeSession);
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, [], { reloadOn: ['restaurant:updated'] });
  const [hasFailed, setHasFailed] = useState(false);
  const [opened, setOpened] = useState<Opened | null>(null);
  /** How many lines staff have taken out of the cart. */
  const [removals, setRemovals] = useState(0);
  const close = () => setOpened(null);

  // `fetchSession` reports success as a value, and a later successful load clears the failure
  // again. The function changes only with the chat id, so the effect below loads on opening and on
  // each change of chat, not on every render.
  const load = useCallback(() => fetchSession(id).then((isRead) => setHasFailed(!isRead)), [fetchSession, id]);
  useEffect(() => void load(), [load]);

  /** Changes the cart. Each change starts from the latest cart, so that two quick clicks both count. */
  const changeCart = useCallback(
    async (change: (lines: CartLine[]) => CartLine[]) => {
      const current = sessionOf(id);
      if (!current) return;
      // An order that already has an id is finished. This check also stops edits that were started
      // before the screen was locked.
      if (current.state.orderData?.orderId) return;
      if (!(await updateSession(id, change(readLines(current)))))
        toast.error('O carrinho não pôde ser alterado. Tente de novo.');
    },
    [id, updateSession],
  );
  // The picker closes at once, without waiting for the cart to be saved. If saving fails,
  // `changeCart` shows its own message.
  const add = useCallback(
    (line: CartLine) => {
      void changeCart((lines) => addLine(lines, line));
      toast.success(`${line.productName} adicionado`, { id: 'added', duration: 1500 });
      setOpened(null);
    },
    [changeCart],
  );
  // `pick` receives the product chosen in the picker, and `add` gets the resulting cart line.
  // `dialog` is drawn outside the picker's branch below, so it doesn't depend on which screen is
  // showing.
  const { pick, dialog } = useOptions(add);

  // Merges the changes into the draft and passes no cart lines. Both spreads are needed: with a
  // draft of `{ orderType: 'delivery', address }`, the change `{ orderType: 'pickup' }` replaces
  // the type and keeps the address, and the rest of the session's state stays as well.
  async function changeDraft(changes: Partial<OrderDraft>) {
    const { state = {} } = sessionOf(id) ?? {};
    const orderData = { ...state.orderData, ...changes };
    if (!(await updateSession(id, undefined, { ...state, orderData })))
      toast.error('O pedido não pôde ser alterado. Tente de novo.');
  }

  // The order can't be shown without its cart and the restaurant's delivery fee.
  if (hasFailed || restaurant.error) {
    // Either request may have failed, so both are repeated.
    const retry = () => Promise.all([load(), restaurant.reload()]);
    return <ErrorState message="O pedido não pôde ser lido." onRetry={retry} />;
  }
  // The loading screen appears only before the restaurant's data first arrives. A later reload
  // keeps the cart on screen.
  if (!session || (restaurant.loading && !restaurant.data)) return <LoadingScreen />;
  const order = readOrder(session, restaurant.data?.deliveryFee ?? 0);
  const isLocked = order.orderId !== null;

  // Runs when the payment dialog is confirmed. The order of steps matters: record the sale, report
  // it, close the dialog, and only then clear the session, so a failed sale leaves the cart in
  // place.
  async function sell(payment: CloseBillResult) {
    const request = finalizeRequest(order, conversation, payment);
    const idOf = saleIdsByChat.get(id) ?? requestIds();
    // Stored before the request is sent, so that the maker is still there if the sale fails and
    // staff try again.
    saleIdsByChat.set(id, idOf);
    const named = { ...request.order, requestId: idOf(request) };
    const sale = { ...request, order: named, billTotal: named.total };
    // On failure the payment dialog stays open, and the session is read again so that the screen
    // shows its current state.
    if (!(await orToast(invoke(IpcChannel.POS_FINALIZE, sale), 'Erro ao finalizar pedido'))) return void load();
    toast.success('Pedido finalizado com sucesso!', repeatChange(payment, request.order.total));
    close();
    // The id maker is dropped only after the cart has been cleared. If clearing fails, the sale
    // still stands, so the message tells staff not to repeat it.
    if (await clearSession(id)) saleIdsByChat.delete(id);
    else toast.error('O pedido já foi feito, não o repita. Só o carrinho não pôde ser esvaziado.');
  }

  function finish() {
    // An address alone is enough, because a missing order type is treated as delivery in the
    // payment dialog below.
    if (order.orderType || order.address) setOpened('payment');
    else toast.error('Escolha entre entrega e retirada');
  }

  // The picker and both dialogs also check `isLocked`, since `opened` may still be set when the
  // order gets its id: with 'products' open, the cart with the finished order comes back by
  // itself. The payment dialog gets the subtotal as the bill's total and the delivery fee
  // separately, so passing `order.total` there would count the fee twice.
  return (
    <>
      {opened === 'products' && !isLocked ? (
        <ProductPicker onSelect={pick} onClose={close} />
      ) : (
        <div className="flex h-full flex-col">
          <header className="border-line flex h-16 items-center justify-between border-b px-3">
            <h2 className="text-lg font-bold">Itens do Pedido</h2>
            <IconButton
              icon={Plus}
              label="Adicionar Produto"
              variant="primary"
              size="sm"
              disabled={isLocked}
              onClick={() => setOpened('products')}
            />
          </header>
          <div className="min-h-0 flex-1 space-y-2 overflow-y-auto p-3">
            {order.lines.length === 0 ? (
              <EmptyState
                icon={ShoppingCart}
                title="Carrinho vazio"
                className="px-0"
                action={
                  <Button
                    variant="ghost"
                    className="text-brand"
                    disabled={isLocked}
                    onClick={() => setOpened('products')}
                  >
                    Começar a incluir produtos
                  </Button>
                }
              />
            ) : (
              <>
                <ul aria-label="Itens do pedido" className="space-y-2">
                  {order.lines.map((line, index) => (
                    <CartItem
                      // After a removal, all lines get new keys. Otherwise, the next line would get the removed line's
                      // focused button or field, and a second press would remove it, too.
                      key={`${removals} ${index} ${line.productId}`}
                      line={line}
                      isLocked={isLocked}
                      onChange={(changes) => {
                        // Quantity 0 means that the line is taken out. Other changes keep the
                        // keys, so a field being edited keeps its focus.
                        if (changes.quantity === 0) setRemovals(removals + 1);
                        void changeCart((lines) =>
                          // Change nothing if the AI attendant has put another dish in this line meanwhile.
                          lines[index]?.productId === line.productId ? changeLine(lines, index, changes) : lines,
                        );
                      }}
                    />
                  ))}
                </ul>
                <OrderDetails
                  order={order}
                  onChangeType={(orderType) => void changeDraft({ orderType })}
                  onOpenAddress={() => setOpened('address')}
                />
              </>
            )}
          </div>
          <footer className="border-line space-y-1 border-t px-3 py-2.5">
            <div className="text-sm">
              <Amount label="Subtotal">{formatCurrency(order.subtotal)}</Amount>
              {order.deliveryFee !== null && (
                <Amount label="Taxa de Entrega">{formatCurrency(order.deliveryFee)}</Amount>
              )}
            </div>
            <Total label="Total" reais={order.total} />
            {isLocked ? (
              <p className="tint-success tinted flex items-center gap-2 rounded-md border px-3 py-2.5 font-semibold">
                <CircleCheck aria-hidden className="size-5" />
                Pedido Finalizado
                <span className="ml-auto text-lg font-bold">#{order.orderId}</span>
              </p>
            ) : (
              <OrderActions order={order} conversation={conversation} onFinish={finish} />
            )}
          </footer>
        </div>
      )}
      {dialog}
      {opened === 'address' && !isLocked && (
        <AddressPickerModal
          customerId={customerId}
          selectedAddress={order.address}
          onClose={close}
          onSelect={(address) => {
            // Choosing an address sets the type to delivery only if none was chosen yet. An order
            // already marked as pickup stays a pickup.
            void changeDraft({ address, orderType: order.orderType ?? 'delivery' });
            close();
          }}
        />
      )}
      {opened === 'payment' && !isLocked && (
        <PaymentModal
          mode="receive"
          orderType={order.orderType ?? 'delivery'}
          deliveryFee={order.deliveryFee ?? 0}
          bill={{
            number: order.orderType === 'pickup' ? 'Retirada' : 'Entrega',
            orders: [{ items: order.lines.map((line) => ({ ...line, amount: lineTotal(line) })) }],
            totalAmount: order.subtotal,
            paymentMethod: order.paymentMethod,
            changeFor: order.changeFor,
          }}
          onConfirm={sell}
          onClose={close}
        />
      )}
    </>
  );
}

/**
 * Returns the chat's AI session, or undefined if staff have switched chats. A slow response must not change another
 * customer's cart.
 */
function sessionOf(id: number): AiSession | undefined {
  // `getState` reads the store at the moment of the call, not at the last render, which is what
  // makes the check valid after a wait. A null session also becomes undefined, so callers have one
  // empty case to handle.
  const { selectedConversationId, activeSession } = useConversationStore.getState();
  return (selectedConversationId === id && activeSession) || undefined;
}
