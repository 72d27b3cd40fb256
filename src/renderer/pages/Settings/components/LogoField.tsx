/*
 * Lets the user pick or clear the restaurant's logo. The field is controlled: the image is
 * uploaded over IPC at once, but its reference goes to the parent through onChange and comes back
 * as value for the preview. Keeping the choice is left to the parent's save.
 */
import { orToast } from '@renderer/lib/errors';
import { resolveImageUrl } from '@renderer/lib/image-url';
import { useIpc } from '@renderer/lib/ipc';
import { Button, toast } from '@renderer/ui';
import { Image, Upload } from 'lucide-react';

interface LogoFieldProps {
  /** The reference of the stored logo, such as "media://images/logos/a.png". Null if there is none. */
  value: string | null;
  /**
   * Called with null to clear the logo.
   */
  onChange: (reference: string | null) => void;
}

export function LogoField({ value, onChange }: LogoFieldProps) {
  const { invoke } = useIpc();

  async function choose() {
    const reference = await orToast(invoke('app:uploadImage', 'logos'), 'Erro ao carregar imagem');
    // A failed upload or an answer without a reference leaves the current logo alone.
    if (!reference) return;
    onChange(reference);
    toast.success('Imagem da logo selecionada!');
  }

  function remove() {
    // Clears the reference in the parent's form; no request is made here, which is why the toast
    // reminds the user to save.
    onChange(null);
    toast.success('Logo removida (salve para confirmar).');
  }

  return (
    <div>
      <p className="mb-1.5 text-sm font-semibold">Logo do Restaurante</p>
      <div className="flex items-center gap-4">
        <span className="border-line bg-sunken text-muted flex size-24 shrink-0 items-center justify-center overflow-hidden rounded-lg border">
          {value ? (
            <img src={resolveImageUrl(value)} alt="Logo atual" className="size-full object-cover" />
          ) : (
            <Image aria-hidden className="size-9" />
          )}
        </span>
        <div>
          <div className="flex flex-wrap gap-2">
            <Button icon={Upload} onClick={choose}>
              Selecionar Logo
            </Button>
            {value && (
              <Button variant="ghost" onClick={remove}>
                Remover
              </Button>
            )}
          </div>
          <p className="text-muted mt-2 text-sm">Recomendado: imagem quadrada (PNG ou JPG) de até 500x500px.</p>
        </div>
      </div>
    </div>
  );
}
