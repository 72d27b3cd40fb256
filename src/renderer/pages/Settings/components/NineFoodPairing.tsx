/*
 * Pairs the program with 99Food through three views in one card: a start button, the authorisation
 * link, and a list of stores when a choice is needed. The address and shops held in
 * NineFoodPairing select the view. Its connect method serves both the confirmation and the choice
 * of a store, while readChoice tells an answer that asks for a choice from a success or a failure.
 * A successful connection refreshes the 99Food store.
 */
import { isDesktop } from '@renderer/lib/desktop';
import { orReason, orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useNineFoodStore } from '@renderer/stores/ninefood-store';
import { Button, Card, toast } from '@renderer/ui';
import type { NineFoodBinding, NineFoodShop } from '@shared/channels/ninefood';
import { IpcChannel } from '@shared/types/ipc.types';
import { Check, ExternalLink, Link } from 'lucide-react';
import { useState } from 'react';

/** The steps to connect ZarnFood to 99Food: authorise it on 99Food's page, then choose the restaurant's store. */
export function NineFoodPairing() {
  const { invoke } = useIpc();
  const fetchStatus = useNineFoodStore((store) => store.fetchStatus);
  // Empty until a link has been fetched. A list of shops takes precedence over it, so the address
  // can stay set while the user chooses a store.
  const [address, setAddress] = useState('');
  const [shops, setShops] = useState<NineFoodShop[]>([]);

  async function begin() {
    const answer = await orReason(invoke(IpcChannel.NINEFOOD_GET_BIND_URL, {}), 'Erro ao gerar link de vinculação.');
    if (!answer) return;
    // Set before the attempt to open the page, so the link is on the screen even if that attempt
    // fails.
    setAddress(answer.url);
    // The desktop program opens 99Food's page in the browser. Users of ZarnFood in a browser must click the shown link.
    if (!isDesktop()) return;
    const request = invoke(IpcChannel.COMMON_OPEN_EXTERNAL_URL, answer.url);
    // A failure here costs nothing but the automatic opening: the user gets a toast and can still
    // click the link.
    if (await orToast(request, 'A página não abriu sozinha')) {
      toast.success('Página de autorização da 99Food aberta no navegador!');
    }
  }

  // Called without an id after the authorisation, and with one when the user has picked a store
  // from the list.
  async function connect(shopId?: string) {
    const request = invoke(IpcChannel.NINEFOOD_CONNECT, { shopId });
    // The same promise is read twice, so one request is sent. This first reading looks for a list
    // of stores and turns a rejection into undefined; otherwise the error would escape here before
    // orReason below could report it.
    const choice = await request.then(readChoice, () => undefined);
    if (choice) {
      setShops(choice.shops);
      toast.info(choice.text);
      // An answer with stores to choose from isn't treated as an error, so it must return before
      // the failure check below.
      return;
    }
    // Handles what is left: a connected store, or a failure with no stores to offer. The promise
    // may have settled already, but awaiting it again gives the same result.
    const answer = await orReason(
      request,
      'A autorização ainda não foi concluída na 99Food. Conclua o login e autorize no navegador.',
    );
    if (!answer) return;
    toast.success(`Loja ${answer.shopName} conectada com sucesso!`);
    await fetchStatus();
  }

  // The confirmation is wrapped in a function without parameters, so that a click event can't be
  // taken for a shopId. Going back from the list empties shops but keeps the address, which
  // returns the user to the authorisation and not to the start.
  return (
    <Card
      title="Vincular Loja 99Food / DiDi"
      description="Integração oficial direta. Clique no botão abaixo para abrir a página oficial da 99Food e autorizar seu restaurante em segundos."
      className="max-w-2xl"
    >
      {shops.length > 0 ? (
        <ShopChoice shops={shops} onChoose={connect} onBack={() => setShops([])} />
      ) : address ? (
        <Authorisation address={address} onConfirm={() => connect()} onCancel={() => setAddress('')} />
      ) : (
        <Button variant="primary" size="lg" fullWidth icon={Link} onClick={begin}>
          CONECTAR COM 99FOOD
        </Button>
      )}
    </Card>
  );
}

/** The stores from which the user must choose. Undefined if a store was connected or the request has failed. */
function readChoice(answer: NineFoodBinding): { shops: NineFoodShop[]; text: string } | undefined {
  // Success is checked first, so lists that come with a connected store don't ask for another
  // choice.
  if (answer.success) return undefined;
  const { boundShops, pendingShops } = answer;
  // Bound stores take precedence over pending ones, and a missing list counts the same as an empty
  // one. With boundShops empty and one entry in pendingShops, that entry is offered. With both
  // empty the result is undefined, and connect goes on to report the failure.
  if (boundShops?.length) {
    return {
      shops: boundShops,
      text: 'Selecione qual das unidades encontradas você deseja vincular neste terminal.',
    };
  }
  return pendingShops?.length
    ? { shops: pendingShops, text: 'Lojas autorizadas encontradas. Clique em Vincular na loja desejada.' }
    : undefined;
}

interface AuthorisationProps {
  address: string;
  onConfirm: () => unknown;
  onCancel: () => void;
}

/**
 * Holds no state: confirming calls connect without an id, and cancelling clears the address, which
 * brings back the start button.
 */
function Authorisation({ address, onConfirm, onCancel }: AuthorisationProps) {
  return (
    <div className="flex flex-col gap-4">
      <div className="bg-sunken flex flex-col items-center gap-4 rounded-lg p-5 text-center text-pretty">
        <p>
          Clique no link abaixo para fazer o login no portal da 99Food e clicar em <strong>Autorizar</strong>:
        </p>
        <a
          href={address}
          target="_blank"
          rel="noopener noreferrer"
          className="text-brand inline-flex min-h-11 items-center gap-2 font-semibold underline underline-offset-4"
        >
          <ExternalLink aria-hidden className="size-5 shrink-0" />
          Fazer Login e Autorizar no 99Food
        </a>
        <p className="text-muted text-sm">Após autorizar no navegador, clique no botão verde abaixo para concluir.</p>
      </div>
      <div className="flex flex-wrap justify-end gap-2">
        <Button onClick={onCancel}>Cancelar</Button>
        <Button variant="success" icon={Check} onClick={onConfirm}>
          CONFIRMAR VINCULAÇÃO
        </Button>
      </div>
    </div>
  );
}

interface ShopChoiceProps {
  shops: NineFoodShop[];
  onChoose: (shopId: string) => unknown;
  onBack: () => void;
}

/**
 * Each button passes its own shopId to connect, which sends the request again with that store. The
 * list stays on the screen if this fails, so another store can be tried. The store's name is in
 * the aria-label because the visible text is the same on all the buttons.
 */
function ShopChoice({ shops, onChoose, onBack }: ShopChoiceProps) {
  return (
    <>
      <h3 className="font-bold">Lojas encontradas na sua conta 99Food:</h3>
      <p className="text-muted text-sm">
        Clique em <strong>Vincular</strong> na unidade que deseja associar a este terminal:
      </p>
      <ul className="divide-line border-line my-4 max-h-80 divide-y overflow-y-auto rounded-lg border">
        {shops.map(({ shopId, name }) => (
          <li key={shopId} className="flex flex-wrap items-center gap-x-4 gap-y-2 px-4 py-3">
            <div className="min-w-0 flex-1 basis-48">
              <p className="font-semibold">{name}</p>
              <p className="text-muted font-mono text-sm">Shop ID: {shopId}</p>
            </div>
            <Button variant="primary" aria-label={`Vincular Loja ${name}`} onClick={() => onChoose(shopId)}>
              Vincular Loja
            </Button>
          </li>
        ))}
      </ul>
      <Button onClick={onBack}>Voltar</Button>
    </>
  );
}
