/*
 * Takes the user through pairing with iFood in two stages. While isAuthorised is false, PortalCode
 * creates a user code over IPC and collects the authorisation code that connect sends. Once it is
 * true, the user picks a store from the list that connect received, or types an id if there is no
 * list, and both ways end in select. The stage isn't stored here: connect and select refresh the
 * iFood store, and the parent passes isAuthorised down again from it.
 */
import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { useIfoodStore } from '@renderer/stores/ifood-store';
import { Button, Card, Field, TextInput, toast } from '@renderer/ui';
import type { IFoodMerchant } from '@shared/channels/ifood';
import { IpcChannel } from '@shared/types/ipc.types';
import { ChevronRight, ExternalLink, KeyRound, Link, Store } from 'lucide-react';
import { type ReactNode, useState } from 'react';

interface IFoodPairingProps {
  /** True if iFood has authorised ZarnFood, but the store hasn't been chosen yet. */
  isAuthorised: boolean;
  /**
   * Offered in both views of the second stage, as the way out when iFood has authorised the
   * program but no store is linked.
   */
  onDisconnect: () => unknown;
}

/** The steps to connect ZarnFood to iFood: exchange codes with iFood's portal, then choose the restaurant's store. */
export function IFoodPairing({ isAuthorised, onDisconnect }: IFoodPairingProps) {
  const { invoke } = useIpc();
  const fetchStatus = useIfoodStore((store) => store.fetchStatus);
  // Filled by connect and kept in this component alone. If the component is mounted again after
  // authorisation, the list is empty and the user gets the form for typing the id.
  const [merchants, setMerchants] = useState<IFoodMerchant[]>([]);

  async function connect(authorizationCode: string) {
    const answer = await orToast(invoke(IpcChannel.IFOOD_CONNECT, { authorizationCode }), 'Erro ao conectar');
    // After a failure the code form stays as it was, so the user can correct the code and send it
    // again.
    if (!answer) return;
    // The answer may lack the list, which then counts as empty.
    const found = answer.merchants ?? [];
    // Set before fetchStatus, because the status makes isAuthorised true. In the other order the
    // form for typing an id could appear before the list does.
    setMerchants(found);
    // The list takes precedence over pendingMerchant. With two stores found, the user is asked to
    // choose; with none and pendingMerchant set, the toast says that the store is still being
    // looked for; with neither, the connection is complete.
    if (found.length > 0) toast.info('Selecione qual loja vincular a este sistema.');
    else if (answer.pendingMerchant) {
      toast.info(answer.message ?? 'Autorização concluída! Buscando sua loja no iFood...');
    } else toast.success('Conectado ao iFood!');
    // Needed in all three cases, since this refresh moves the screen on to the next stage or to
    // the connected view.
    await fetchStatus();
  }

  async function select(merchantId: string) {
    // A refused choice leaves the list or the form in place, so another store can be tried.
    if (!(await orToast(invoke(IpcChannel.IFOOD_SELECT_MERCHANT, { merchantId }), 'Erro ao selecionar loja'))) return;
    toast.success('Loja vinculada com sucesso!');
    // The parent replaces this component once the refreshed status says that the store is
    // connected.
    await fetchStatus();
  }

  // This check comes first, so a list of stores is not shown until the status confirms the
  // authorisation.
  if (!isAuthorised) return <PortalCode onConnect={connect} />;
  return merchants.length > 0 ? (
    <Card
      title="Selecione a Loja iFood"
      description="Identificamos múltiplas lojas associadas a este token. Escolha qual deseja parear com esta unidade do ZarnFood:"
      className="max-w-2xl"
    >
      <div className="flex flex-col gap-2">
        {merchants.map(({ id, name }) => (
          <MerchantButton key={id} id={id} name={name} onSelect={select} />
        ))}
        <Button variant="ghost" onClick={onDisconnect} className="mt-2">
          Cancelar e Desconectar
        </Button>
      </div>
    </Card>
  ) : (
    <MerchantId onSelect={select} onDisconnect={onDisconnect} />
  );
}

interface MerchantButtonProps extends Pick<IFoodMerchant, 'id' | 'name'> {
  onSelect: (id: string) => unknown;
}

/**
 * The name is put in lower case first because the CSS class capitalize raises the first letter of
 * each word and leaves the other letters alone. "PIZZARIA CENTRAL" thus becomes "Pizzaria
 * Central". The id below it tells apart stores with the same name.
 */
function MerchantButton({ id, name, onSelect }: MerchantButtonProps) {
  return (
    <Button icon={Store} onClick={() => onSelect(id)} className="h-auto justify-start py-3 text-left">
      <span className="ml-2 min-w-0">
        <span className="block truncate capitalize">{name.toLowerCase()}</span>
        <span className="text-muted block truncate font-mono text-sm font-normal">{id}</span>
      </span>
    </Button>
  );
}

interface MerchantIdProps {
  onSelect: (id: string) => unknown;
  onDisconnect: () => unknown;
}

/** Asks for the store's id. It must be typed if iFood doesn't send the list of the restaurant's stores. */
function MerchantId({ onSelect, onDisconnect }: MerchantIdProps) {
  const [id, setId] = useState('');

  function select() {
    // Spaces around a pasted id are dropped, so " abc " is sent as "abc". An id of nothing but
    // spaces counts as empty and gets the message below instead of a request.
    if (id.trim()) return onSelect(id.trim());
    toast.invalid('Informe o Merchant ID');
  }

  return (
    <Card title="Autorização Concluída" className="max-w-2xl">
      <p>
        O token de acesso foi obtido com sucesso, mas não foi possível identificar a sua loja automaticamente. Informe o{' '}
        <strong>Merchant ID</strong> da sua loja manualmente abaixo.
      </p>
      <Field label="Merchant ID" hideLabel className="mt-4">
        <TextInput
          value={id}
          onChange={setId}
          placeholder="Ex: 3f2b8c1e-7d64-4a09-9b1f-52c0e8a7d613"
          autoComplete="off"
          spellCheck={false}
        />
      </Field>
      <div className="mt-4 flex flex-wrap justify-end gap-2">
        <Button onClick={onDisconnect}>Cancelar e Desconectar</Button>
        <Button variant="primary" icon={Link} onClick={select}>
          Vincular Merchant ID
        </Button>
      </div>
    </Card>
  );
}

/**
 * Shows ZarnFood's code, which the user types into iFood's portal, and asks for the code that the portal then shows.
 */
function PortalCode({ onConnect }: { onConnect: (authorizationCode: string) => unknown }) {
  const { invoke } = useIpc();
  // Undefined until a code has been generated, and this decides which half of the card is shown.
  // The field for the authorisation code is outside that choice, so a user who already has one can
  // enter it without generating a user code.
  const [pairing, setPairing] = useState<{ userCode: string; verificationUrl: string }>();
  const [authorizationCode, setAuthorizationCode] = useState('');

  async function generate() {
    const answer = await orToast(invoke(IpcChannel.IFOOD_GENERATE_USER_CODE), 'Erro ao gerar código');
    // If a second request fails, the code and link from the first stay on the screen.
    if (!answer) return;
    // Replaces the code and its link together, so the button that opens the portal matches the
    // code shown above it.
    setPairing(answer);
    toast.success('Código de 9 dígitos gerado!');
  }

  // The main button moves with the progress: generating is primary at first, and pairing becomes
  // primary once a code is shown. Pairing stays disabled while its field is empty or holds nothing
  // but spaces.
  return (
    <Card
      title="Vincular Loja iFood"
      description="Siga os passos abaixo para autorizar o ZarnFood no seu portal de parceiro iFood e começar a receber pedidos diretamente no PDV."
      className="max-w-2xl"
    >
      <div className="bg-sunken flex flex-col items-center gap-4 rounded-lg p-5 text-center">
        {pairing ? (
          <>
            <p>
              <span className="text-muted block text-sm font-semibold">Código de Pareamento</span>
              <span className="text-brand block font-mono text-4xl font-bold tracking-widest select-all">
                {pairing.userCode}
              </span>
            </p>
            <ol className="flex flex-col gap-1.5 text-left">
              <Step number={1}>
                Abra o <strong>Portal do Parceiro iFood</strong>
              </Step>
              <Step number={2}>
                Vá em <strong>Serviços e Soluções &gt; Integrações</strong>
              </Step>
              <Step number={3}>Digite o código de 9 dígitos acima para autorizar.</Step>
              <Step number={4}>Copie para o campo abaixo o código de autorização que o portal mostrar.</Step>
            </ol>
            <div className="flex flex-wrap items-center justify-center gap-2">
              <a
                href={pairing.verificationUrl}
                target="_blank"
                rel="noopener noreferrer"
                className="bg-brand text-on-brand hover:bg-brand-strong inline-flex h-11 items-center gap-2 rounded-md px-4 font-semibold transition-colors"
              >
                <ExternalLink aria-hidden className="size-5" />
                Abrir Portal iFood
              </a>
              <Button variant="ghost" onClick={generate}>
                Gerar outro código
              </Button>
            </div>
          </>
        ) : (
          <>
            <p>Gere o código de pareamento de 9 dígitos para vincular o sistema.</p>
            <Button variant="primary" size="lg" icon={KeyRound} onClick={generate}>
              GERAR CÓDIGO DO SISTEMA
            </Button>
          </>
        )}
      </div>

      {!pairing && (
        <p className="text-muted before:bg-line after:bg-line mt-5 flex items-center gap-3 text-sm font-semibold before:h-px before:flex-1 after:h-px after:flex-1">
          O U
        </p>
      )}

      <div className="mt-5 flex flex-wrap items-end gap-3">
        <Field label="Authorization Code Manual (Opcional):" className="flex-1 basis-60">
          <TextInput
            value={authorizationCode}
            onChange={setAuthorizationCode}
            placeholder="Ex: ABCD-1234"
            autoComplete="off"
            spellCheck={false}
          />
        </Field>
        <Button
          variant={pairing ? 'primary' : 'secondary'}
          icon={ChevronRight}
          disabled={!authorizationCode.trim()}
          onClick={() => onConnect(authorizationCode)}
        >
          Parear Unidade Agora
        </Button>
      </div>
    </Card>
  );
}

/**
 * The caller passes the number, so the steps must be renumbered by hand when one is added or
 * moved. The drawn number is hidden from screen readers because the item belongs to an ordered
 * list.
 */
function Step({ number, children }: { number: number; children: ReactNode }) {
  return (
    <li className="flex items-center gap-2.5">
      <span
        aria-hidden
        className="bg-brand/10 text-brand flex size-6 shrink-0 items-center justify-center rounded-full text-sm font-bold"
      >
        {number}
      </span>
      <span>{children}</span>
    </li>
  );
}
