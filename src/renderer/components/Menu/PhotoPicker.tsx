import { IconButton, toast } from '@renderer/ui';
import { Check, ImagePlus, Plus, X } from 'lucide-react';
import { useId } from 'react';

export interface PickedPhoto {
  file: File;
  dataUrl: string;
  key: number;
}

let lastKey = 0;

interface PhotoPickerProps {
  photos: PickedPhoto[];
  onChange: (change: (photos: PickedPhoto[]) => PickedPhoto[]) => void;
}

export function PhotoPicker({ photos, onChange }: PhotoPickerProps) {
  const inputId = useId();

  async function add(files: File[]) {
    try {
      const added = await Promise.all(files.map(readPhoto));
      onChange((earlier) => [...earlier, ...added]);
    } catch {
      toast.error('Não foi possível ler a imagem escolhida.');
    }
  }

  return (
    <>
      <input
        id={inputId}
        type="file"
        accept="image/*"
        multiple
        className="peer sr-only"
        onChange={({ currentTarget: input }) => {
          const files = [...(input.files ?? [])];
          // Without this, the browser wouldn't report when the same file is chosen again.
          input.value = '';
          void add(files);
        }}
      />
      <div className="border-line-strong bg-sunken hover:border-brand peer-focus-visible:outline-focus relative rounded-lg border-2 border-dashed transition-colors peer-focus-visible:outline-3">
        {/* The label fills the whole area, so that a press anywhere opens the file dialog. */}
        <label htmlFor={inputId} className="absolute inset-0 cursor-pointer">
          <span className="sr-only">Fotos do cardápio</span>
        </label>
        {photos.length === 0 ? (
          <div className="pointer-events-none flex flex-col items-center gap-1 px-6 py-14 text-center">
            <ImagePlus aria-hidden className="text-brand mb-2 size-12" />
            <p className="text-lg font-bold">Clique aqui para enviar</p>
            <p className="text-muted">
              Envie as páginas do seu cardápio
              <br />
              (JPG, PNG ou WEBP)
            </p>
          </div>
        ) : (
          <ul className="pointer-events-none grid grid-cols-[repeat(auto-fill,minmax(8rem,1fr))] gap-3 p-4">
            {photos.map(({ key, file, dataUrl }) => (
              <li key={key} className="relative aspect-3/4">
                <img src={dataUrl} alt={file.name} className="size-full rounded-md object-cover" />
                <IconButton
                  icon={X}
                  label={`Remover ${file.name}`}
                  variant="secondary"
                  size="sm"
                  className="pointer-events-auto absolute top-1.5 right-1.5"
                  onClick={() => onChange((present) => present.filter((photo) => photo.key !== key))}
                />
              </li>
            ))}
            <li className="border-line-strong text-muted flex aspect-3/4 flex-col items-center justify-center gap-1 rounded-md border-2 border-dashed font-semibold">
              <Plus aria-hidden className="size-6" />
              Adicionar
            </li>
          </ul>
        )}
      </div>
      <ul className="text-muted mt-5 flex flex-wrap justify-center gap-x-6 gap-y-2">
        {['Suporta fotos reais', 'Extrai preços e nomes', 'Atribui categorias'].map((line) => (
          <li key={line} className="flex items-center gap-1.5">
            <Check aria-hidden className="text-success size-5" />
            {line}
          </li>
        ))}
      </ul>
    </>
  );
}

const readPhoto = (file: File) =>
  new Promise<PickedPhoto>((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve({ file, dataUrl: reader.result as string, key: ++lastKey });
    reader.onerror = () => reject(reader.error ?? new Error(file.name));
    reader.readAsDataURL(file);
  });
