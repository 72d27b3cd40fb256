import { useIfoodStore } from '@renderer/stores/ifood-store';
import { useEffect } from 'react';

/** The object `window.iFoodWidget`, which iFood's script creates. */
interface Widget {
  init?: (options: { widgetId: string; merchantIds: string[] }) => void;
  show?: () => void;
  hide?: () => void;
}

declare global {
  interface Window {
    iFoodWidget?: Widget;
  }
}

const SCRIPT = 'https://widgets.ifood.com.br/widget.js';
/** Replace this placeholder with the id that iFood assigns to ZarnFood. iFood's widget needs it. */
const WIDGET_ID = '5f0a6c1e-8d43-4b7e-9c52-2e7b1f3d6a90';

/** Shows iFood's own widget, with its chat and notices, in a corner of the window. */
export function IFoodWidget() {
  const isEnabled = useIfoodStore((state) => state.isWidgetEnabled);
  const merchantId = useIfoodStore((state) => state.connectionStatus?.merchantId);

  useEffect(() => {
    if (!isEnabled || !merchantId) {
      window.iFoodWidget?.hide?.();
      return;
    }
    const script = document.querySelector<HTMLScriptElement>(`script[src="${SCRIPT}"]`) ?? addScript();
    const start = () => startWidget(merchantId);
    if (window.iFoodWidget) start();
    script.addEventListener('load', start);
    return () => script.removeEventListener('load', start);
  }, [isEnabled, merchantId]);

  return null;
}

function addScript(): HTMLScriptElement {
  const script = document.createElement('script');
  script.src = SCRIPT;
  script.async = true;
  document.head.append(script);
  return script;
}

function startWidget(merchantId: string): void {
  try {
    window.iFoodWidget?.init?.({ widgetId: WIDGET_ID, merchantIds: [merchantId] });
    window.iFoodWidget?.show?.();
  } catch (error) {
    console.error('[IFoodWidget] Erro ao inicializar:', error);
  }
}
