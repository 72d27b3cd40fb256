import { html } from 'hono/html';

export interface Trouble {
  title: string;
  text: string;
  /** A button that may solve the problem, such as restoring a backup. */
  remedy?: { label: string; apply: () => Promise<void> };
  /** The technical error message, shown in small print for the support. */
  detail?: string;
}

const STYLE = html`<style>
  body {
    display: grid;
    place-content: center;
    margin: 0;
    min-height: 100vh;
    background: #0a3f48;
    color: #15262b;
    font:
      18px/1.5 'Segoe UI Variable Text',
      'Segoe UI',
      system-ui,
      Roboto,
      'Noto Sans',
      sans-serif;
  }
  main {
    box-sizing: border-box;
    margin: 24px;
    border-radius: 16px;
    max-width: 640px;
    padding: 32px 40px;
    background: #fff;
    overflow-wrap: anywhere;
  }
  h1 {
    margin: 0 0 12px;
    font-size: 28px;
    line-height: 1.2;
  }
  p {
    margin: 0 0 16px;
    white-space: pre-line;
  }
  [role='alert'] {
    border-radius: 8px;
    padding: 12px 16px;
    background: #fdecea;
    color: #8f1d14;
  }
  form {
    display: flex;
    flex-wrap: wrap;
    gap: 12px;
    margin-top: 28px;
  }
  button {
    border: 1px solid #5f7f86;
    border-radius: 8px;
    min-height: 48px;
    padding: 0 20px;
    background: #fff;
    color: inherit;
    font: inherit;
    font-weight: 600;
    cursor: pointer;
  }
  button.main {
    border-color: #0b5a66;
    background: #0b5a66;
    color: #fff;
  }
  button:focus-visible {
    outline: 3px solid #f8b932;
    outline-offset: 2px;
  }
  small {
    display: block;
    margin-top: 24px;
    color: #4c6268;
    font-size: 14px;
    user-select: text;
  }
</style>`;

const page = (content: unknown) =>
  html`<!doctype html>
    <html lang="pt-BR" translate="no">
      <head>
        <meta charset="utf-8" />
        <meta name="google" content="notranslate" />
        <meta name="viewport" content="width=device-width" />
        <title>ZarnFood</title>
        ${STYLE}
      </head>
      <body>
        <main>${content}</main>
      </body>
    </html>`;

/** Shows why the program can't start. `failure` is the error message if the user has tried the remedy and it failed. */
export const troublePage = ({ title, text, remedy, detail }: Trouble, failure?: string) =>
  page(html`
    <h1>${title}</h1>
    <p>${text}</p>
    ${failure && html`<p role="alert">${failure}</p>`}
    <form
      method="post"
      onsubmit="setTimeout(() => document.querySelectorAll('button').forEach((b) => (b.disabled = true)))"
    >
      ${remedy && html`<button class="main" formaction="/remedy">${remedy.label}</button>`}
      <button class="${remedy ? '' : 'main'}" formaction="/retry">Tentar abrir de novo</button>
    </form>
    ${detail && html`<small>Para o suporte: ${detail}</small>`}
  `);

/** Shown while the program restarts. The page checks every second whether the program answers again. */
export const reopeningPage = () =>
  page(html`
    <h1>Abrindo o ZarnFood...</h1>
    <p>Aguarde um momento.</p>
    <script>
      setInterval(
        () =>
          fetch('/').then(
            (answer) => answer.ok && location.replace('/'),
            () => {},
          ),
        1000,
      );
    </script>
  `);
