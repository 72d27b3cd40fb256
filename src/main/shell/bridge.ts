import type { DesktopBridge, EventName } from '@shared/channels';

import type { PageMessage, ShellMessage } from './messages';

type Callback = (payload: unknown) => void;

/** Creates `window.desktop`, through which a page calls the back end. */
export function placeBridge(): void {
  // The browser gets only the source code of this function, so it can't use anything defined outside of it.

  const LARGEST_FILE = 90 * 1024 * 1024;
  const calls = new Map<
    number,
    { resolve: (result: unknown) => void; reject: (message: string, code?: string) => void }
  >();
  const callbacks = new Map<string, Set<Callback>>();
  let lastCall = 0;
  let connection: Promise<WebSocket> | undefined;
  let isBack = false;

  function connect(): Promise<WebSocket> {
    connection ??= new Promise((resolve, reject) => {
      const socket = new WebSocket(`ws://${location.host}/shell/socket`);
      socket.addEventListener('open', () => {
        resolve(socket);
        if (isBack) receive({ event: 'system:reconnected' satisfies EventName, payload: undefined });
        isBack = true;
      });
      socket.addEventListener('message', ({ data }) => receive(JSON.parse(data as string) as ShellMessage));
      socket.addEventListener('close', () => {
        connection = undefined;
        reject(new Error('Sem conexão com o ZarnFood'));
        for (const call of calls.values()) call.reject('A conexão com o ZarnFood caiu');
        calls.clear();
        setTimeout(keepConnected, 1000);
      });
    });
    return connection;
  }

  /** Connects and ignores an error: the socket's close event calls this again a second later. */
  function keepConnected(): void {
    connect().catch(() => {});
  }

  function receive(message: ShellMessage): void {
    if ('event' in message) {
      for (const callback of callbacks.get(message.event) ?? []) callback(message.payload);
    } else if ('choose' in message) {
      void chooseFiles(message.choose, message.accept, message.multiple === true);
    } else if ('notify' in message) {
      notify(message.notify);
    } else {
      const call = calls.get(message.call);
      calls.delete(message.call);
      if ('error' in message) call?.reject(message.error, message.code);
      else call?.resolve(message.result);
    }
  }

  async function send(message: PageMessage, file?: ArrayBuffer): Promise<void> {
    const socket = await connect();
    socket.send(JSON.stringify(message));
    if (file) socket.send(file);
  }

  async function chooseFiles(chosen: string, accept: string[], multiple: boolean): Promise<void> {
    // Browsers open a file dialog only shortly after a click. Otherwise they do nothing, and report no error.
    if (!navigator.userActivation.isActive) return send({ chosen, error: 'Clique de novo para escolher o arquivo' });
    const input = document.createElement('input');
    input.type = 'file';
    input.accept = accept.join(',');
    input.multiple = multiple;
    const files = await new Promise<File[]>((resolve) => {
      input.addEventListener('change', () => resolve([...(input.files ?? [])]));
      input.addEventListener('cancel', () => resolve([]));
      input.click();
    });
    if (files.some((file) => file.size > LARGEST_FILE)) return send({ chosen, error: 'O arquivo é grande demais' });
    try {
      for (const file of files) await send({ chosen, name: file.name }, await file.arrayBuffer());
      return await send({ chosen });
    } catch {
      return send({ chosen, error: 'Não foi possível ler o arquivo' });
    }
  }

  function notify({ title, body }: { title: string; body: string }): void {
    if (Notification.permission !== 'granted') return;
    // Every open page shows this notification. They all use the same `tag`, so the system displays only one.
    const notification = new Notification(title, { body, tag: `${title}\n${body}`, icon: '/logo-icon.png' });
    notification.addEventListener('click', () => window.focus());
  }

  const desktop: DesktopBridge = {
    invoke: (channel, ...args) =>
      new Promise((resolve, reject) => {
        const call = ++lastCall;
        const fail = (message: string, code?: string): void =>
          reject(Object.assign(new Error(`Error invoking remote method '${channel}': Error: ${message}`), { code }));
        connect().then(
          (socket) => {
            calls.set(call, { resolve: resolve as (result: unknown) => void, reject: fail });
            socket.send(JSON.stringify({ call, channel, args, session: desktop.session } satisfies PageMessage));
          },
          (error: Error) => fail(error.message),
        );
      }),
    on: (event, callback) => {
      // A page may subscribe the same callback twice, but a Set would keep it only once. So each subscription is a new
      // function.
      const subscription: Callback = (payload) => (callback as Callback)(payload);
      const subscriptions = callbacks.get(event) ?? new Set();
      callbacks.set(event, subscriptions.add(subscription));
      return () => void subscriptions.delete(subscription);
    },
  };
  Object.defineProperty(window, 'desktop', { value: desktop });

  // The program's own windows already have permission to notify. Other browsers ask the user, but only after a click.
  if (Notification.permission === 'default') {
    addEventListener('click', () => void Notification.requestPermission(), { once: true });
  }

  // Removes the secret key from the address bar and the history. The browser has stored it in a cookie.
  history.replaceState(history.state, '', location.pathname + location.hash);
  keepConnected();
}
