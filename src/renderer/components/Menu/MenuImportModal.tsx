import { orReason, orToast, useIpc } from '@renderer/lib';
import { Button, Dialog, Spinner, toast } from '@renderer/ui';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

import { ImportReview, type ReviewedItem, toReview } from './ImportReview';
import { showSuccess } from './notices';
import { PhotoPicker, type PickedPhoto } from './PhotoPicker';
import { SupportModePrompt } from './SupportModePrompt';
import { useIsUnmounted } from './useIsUnmounted';

export interface MenuImportModalProps {
  isOpen: boolean;
  onClose: () => void;
  /** Called after the items are in the menu, just before `onClose`. */
  onImportSuccess: () => void;
}

/** Turns photos of a printed menu into categories and products. */
export function MenuImportModal({ isOpen, ...rest }: MenuImportModalProps) {
  // Closing removes the whole component with its state, so that the next import starts empty.
  return isOpen && <MenuImport {...rest} />;
}

type Step = 'photos' | 'analysis' | 'review';
const STEPS: Step[] = ['photos', 'analysis', 'review'];

function MenuImport({ onClose, onImportSuccess }: Omit<MenuImportModalProps, 'isOpen'>) {
  const { invoke } = useIpc();
  const [step, setStep] = useState<Step>('photos');
  const [photos, setPhotos] = useState<PickedPhoto[]>([]);
  const [items, setItems] = useState<ReviewedItem[]>([]);
  const [saving, setSaving] = useState(false);
  const [refusedPresses, setRefusedPresses] = useState(0);
  const isUnmounted = useIsUnmounted();

  const selected = items.filter((item) => item.selected);
  const noPhotos = photos.length === 0;

  async function analyze() {
    setStep('analysis');
    const images = photos.map(({ file, dataUrl }) => ({
      imageBase64: dataUrl.slice(dataUrl.indexOf(',') + 1),
      mimeType: file.type || 'image/jpeg',
    }));
    const answer = await orReason(invoke(IpcChannel.MENU_IMPORT_FROM_IMAGE, { images }), 'Falha na análise da IA');
    if (isUnmounted()) return;
    if (answer) setItems(answer.items.map(toReview));
    setStep(answer ? 'review' : 'photos');
  }

  async function save() {
    if (selected.length === 0) return toast.invalid('Selecione ao menos um item');
    setSaving(true);
    const request = invoke(IpcChannel.MENU_IMPORT_SAVE, {
      items: selected.map(({ key: _key, selected: _selected, ...item }) => item),
    });
    const saved = await orToast(request, 'Erro ao salvar');
    setSaving(false);
    if (!saved) return;
    showSuccess(`${selected.length} itens importados com sucesso!`);
    onImportSuccess();
    onClose();
  }

  return (
    <Dialog
      title="Importar com IA"
      description="Converta fotos em cardápio digital instantaneamente"
      size={step === 'review' ? 'xl' : 'lg'}
      onClose={onClose}
      busy={saving}
      closeOnBackdrop={false}
      closeOnEscape={step !== 'review'}
      footer={
        <>
          <Button onClick={onClose} disabled={saving}>
            Cancelar
          </Button>
          {step === 'photos' && (
            <span className="flex" onPointerDown={() => noPhotos && setRefusedPresses((presses) => presses + 1)}>
              <Button variant="primary" fullWidth onClick={analyze} disabled={noPhotos}>
                Analisar com IA
              </Button>
            </span>
          )}
          {step === 'review' && (
            <>
              <Button onClick={() => setStep('photos')} disabled={saving}>
                Trocar Imagem
              </Button>
              <Button variant="primary" onClick={save} disabled={selected.length === 0}>
                {`Salvar ${selected.length} Itens`}
              </Button>
            </>
          )}
        </>
      }
    >
      <StepBar step={step} />
      {step === 'photos' && <PhotoPicker photos={photos} onChange={setPhotos} />}
      {step === 'analysis' && (
        <output className="flex flex-col items-center gap-2 py-20 text-center">
          <Spinner className="text-brand mb-3 size-10" />
          <span className="text-lg font-bold">Analisando Cardápio...</span>
          <span className="text-muted">Nossa IA está lendo os produtos, preços e categorias da sua imagem.</span>
        </output>
      )}
      {step === 'review' && <ImportReview items={items} onChange={setItems} />}
      {refusedPresses >= 10 && <SupportModePrompt onUnlocked={onClose} onCancel={() => setRefusedPresses(0)} />}
    </Dialog>
  );
}

function StepBar({ step }: { step: Step }) {
  const reached = STEPS.indexOf(step);
  return (
    <div aria-hidden className="mb-5 flex gap-2">
      {STEPS.map((each, index) => (
        <span key={each} className={`h-1.5 flex-1 rounded-full ${index <= reached ? 'bg-brand' : 'bg-ink/10'}`} />
      ))}
    </div>
  );
}
