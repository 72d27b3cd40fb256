/*
 * Loads the attendant's configuration and lets staff edit its name, personality traits and notes,
 * which are saved together by the dialog's submit button. `BotSettingsModal` makes the request and
 * mounts `Persona` once there is data. `Persona` collects the edits through `useChanges`, sends
 * them in one update and closes the dialog if that works. `MenuPhotos` sits in the same dialog but
 * keeps its own list and makes its own calls, so closing without saving doesn't undo what was done
 * there.
 */
import { cn, errorText, isDesktop, orToast, resolveImageUrl, useIpc, useRequest } from '@renderer/lib';
import { isFailure } from '@renderer/lib/errors';
import { useChanges } from '@renderer/lib/useChanges';
import { Button, Dialog, Field, IconButton, Loaded, TextInput, toast, usePending } from '@renderer/ui';
import type { Configuration } from '@shared/channels/ai';
import { IpcChannel } from '@shared/types/ipc.types';
import { ImagePlus, Trash2 } from 'lucide-react';
import { useState } from 'react';

import { PERSONALITY_TRAIT_GROUPS } from '../choices';
import { MOST_TRAITS, toggleTrait } from '../personality';

interface BotSettingsModalProps {
  onClose: () => void;
}

export function BotSettingsModal({ onClose }: BotSettingsModalProps) {
  // The request runs again on `settings:updated`, so `Persona` can get a newer `config` while it
  // is open.
  const config = useRequest(IpcChannel.AI_GET_CONFIG, [], { reloadOn: ['settings:updated'] });
  // `Persona` and `MenuPhotos` take their starting values from the configuration, so they can't be
  // mounted before it has arrived. Until then, a dialog with the same title holds `Loaded`, which
  // gets the request but has nothing to draw for its data.
  return config.data ? (
    <Persona config={config.data} onClose={onClose} />
  ) : (
    <Dialog title="Configurar Atendente" onClose={onClose}>
      <Loaded request={config}>{() => null}</Loaded>
    </Dialog>
  );
}

function Persona({ config, onClose }: BotSettingsModalProps & { config: Configuration }) {
  const { invoke } = useIpc();
  // `||` instead of `??` makes an empty stored name count as missing too, so the field then starts
  // with the suggestion. The form shows `values`, while `changes` is what `save` sends.
  const { values, changes, change } = useChanges({
    ai_bot_name: config.ai_bot_name || 'João',
    ai_bot_personalities: config.ai_bot_personalities,
    ai_bot_description: config.ai_bot_description,
  });
  const { ai_bot_name: name, ai_bot_personalities: traits, ai_bot_description: notes } = values;

  const [saving, save] = usePending(async () => {
    // If no name is stored yet, store the suggested one, even if staff haven't edited it.
    const persona = config.ai_bot_name ? changes : { ...changes, ai_bot_name: name };
    // A falsy result ends the save here. The dialog then stays open with what staff have typed,
    // and they can try again.
    if (!(await orToast(invoke(IpcChannel.AI_UPDATE_CONFIG, persona), 'Erro ao salvar'))) return;
    toast.success('Configurações salvas com sucesso!');
    onClose();
  });

  // Adds or removes one trait. `toggleTrait` works out the new selection from the present one, and
  // a result that isn't truthy means the click is refused: the selection stays as it is and staff
  // see the warning. The limit is written out in that text, whereas the counter above the traits
  // reads `MOST_TRAITS`, so a new limit has to be entered in both places.
  function toggle(id: string) {
    const chosen = toggleTrait(traits, id);
    if (chosen) change({ ai_bot_personalities: chosen });
    else toast.warning('Selecione no máximo 5 palavras-chave de personalidade', { id: 'traits' });
  }

  return (
    <Dialog
      title="Configurar Atendente"
      onClose={onClose}
      onSubmit={save}
      busy={saving}
      footer={
        <Button
          fullWidth
          size="lg"
          type="submit"
          variant="primary"
          loading={saving}
          disabled={!name.trim() || traits.length === 0}
        >
          SALVAR CONFIGURAÇÕES
        </Button>
      }
    >
      <div className="space-y-5">
        <Field label="Nome do Atendente">
          <TextInput
            value={name}
            onChange={(typed) => change({ ai_bot_name: typed })}
            placeholder="Ex: Beatriz"
            autoComplete="off"
          />
        </Field>
        <MenuPhotos stored={config.ai_menu_images} />

        <section aria-labelledby="traits" className="space-y-4">
          <div className="flex flex-wrap items-baseline justify-between gap-x-3">
            <h3 id="traits" className="text-sm font-semibold">
              Tom de Voz e Personalidade
            </h3>
            <span className="text-muted text-sm">
              {traits.length} / {MOST_TRAITS} selecionadas
            </span>
          </div>
          {PERSONALITY_TRAIT_GROUPS.map((group) => (
            <fieldset key={group.name}>
              <legend className="mb-2 text-sm">
                <span className="font-semibold">{group.name}</span>{' '}
                <span className="text-muted">{group.description}</span>
              </legend>
              <div className="grid grid-cols-2 gap-2 sm:grid-cols-4">
                {group.traits.map(({ id, label }) => {
                  // The selection holds trait ids, not labels, so a label can be reworded without
                  // touching what is stored.
                  const isChosen = traits.includes(id);
                  return (
                    <button
                      key={id}
                      type="button"
                      aria-pressed={isChosen}
                      onClick={() => toggle(id)}
                      className={cn(
                        'border-line-strong hover:bg-sunken h-11 rounded-md border text-sm font-semibold transition-colors select-none',
                        isChosen && 'border-brand bg-brand text-on-brand hover:bg-brand-strong',
                      )}
                    >
                      {label}
                    </button>
                  );
                })}
              </div>
            </fieldset>
          ))}
        </section>

        <Field label="Observações e Peculiaridades (Opcional)">
          <TextInput
            value={notes}
            onChange={(typed) => change({ ai_bot_description: typed })}
            placeholder="Ex: Restaurante vegano; Não fazemos meia-pizza..."
            autoComplete="off"
          />
        </Field>
      </div>
    </Dialog>
  );
}

/** The photos of the menu. They are added and deleted immediately, and don't wait for the dialog's "save" button. */
function MenuPhotos({ stored }: { stored: string[] }) {
  const { invoke } = useIpc();
  // `stored` counts only at the first render. From then on the list comes from the answers to the
  // two calls below, and a reloaded configuration doesn't replace it.
  const [photos, setPhotos] = useState(stored);

  // Has three quiet or loud endings besides success: a cancelled choice changes nothing and shows
  // nothing, a failure returned as a value shows its own text, and a thrown error is also logged.
  // In all three the photos on screen stay as they were.
  async function add() {
    try {
      // Passes no files: the other side of the channel lets the user choose them and answers with
      // the paths.
      const answer = await invoke(IpcChannel.AI_UPLOAD_MENU_IMAGES);
      if ('canceled' in answer) return;
      if (isFailure(answer)) return toast.error(`Erro ao carregar cardápio: ${answer.error}`);
      // The answer replaces the list instead of being added to it, so `paths` has to name all
      // photos of the menu, not just the new ones.
      setPhotos(answer.paths);
      toast.success('Cardápio atualizado com sucesso!');
    } catch (error) {
      console.error('Erro ao carregar cardápio:', error);
      toast.error(errorText(error, 'Erro técnico ao carregar cardápio'));
    }
  }

  // Deletes one photo, named by the same path that serves as its key in the list. The photo leaves
  // the screen only after the call has succeeded. The labels count by position, so when the first
  // of three is deleted, the former second one becomes "Cardápio 1".
  async function remove(photo: string) {
    const answer = await orToast(invoke(IpcChannel.AI_DELETE_MENU_IMAGE, photo), 'Erro ao remover imagem');
    if (!answer) return;
    setPhotos(answer.paths);
    toast.success('Imagem removida');
  }

  return (
    <section aria-labelledby="menu-photos">
      <div className="flex items-center justify-between gap-3">
        <h3 id="menu-photos" className="text-sm font-semibold">
          Imagens do Cardápio
        </h3>
        {/* Hidden in browsers, because the photos are chosen from the disk of the restaurant's main computer. */}
        {isDesktop() && (
          <Button size="sm" icon={ImagePlus} onClick={add} title="Carregar Cardápio">
            Cardápio
          </Button>
        )}
      </div>
      {photos.length > 0 ? (
        <ul className="mt-2 grid grid-cols-4 gap-2">
          {photos.map((photo, index) => (
            <li key={photo} className="relative aspect-square">
              <img
                src={resolveImageUrl(photo)}
                alt={`Cardápio ${index + 1}`}
                className="border-line size-full rounded-md border object-cover"
              />
              <IconButton
                icon={Trash2}
                label={`Remover imagem ${index + 1}`}
                size="sm"
                variant="secondary"
                onClick={() => remove(photo)}
                className="absolute! top-1 right-1"
              />
            </li>
          ))}
        </ul>
      ) : (
        <p className="text-muted text-sm">O atendente virtual envia estas fotos com a saudação.</p>
      )}
    </section>
  );
}
