/*
 * Shows the restaurant's profile and opening hours for editing and saves both with one button. The
 * stored record is fetched first and passed to the form, which keeps two separate sets of edits:
 * the profile fields in react-hook-form and the week in `useChanges`. A save compares both with
 * the stored record, sends the differences in a single update, fetches the record again and then
 * syncs the web menu. The save bar counts as changed when either set of edits has changes.
 */
import { zodResolver } from '@hookform/resolvers/zod';
import { OpeningHoursEditor } from '@renderer/components/shared/OpeningHoursEditor';
import { orToast } from '@renderer/lib/errors';
import { useIpc } from '@renderer/lib/ipc';
import { checkTimes, readWeek } from '@renderer/lib/opening-hours';
import { useChanges } from '@renderer/lib/useChanges';
import { useRequest } from '@renderer/lib/useRequest';
import { Button, Card, FormField, Loaded, TextArea, TextInput, toast } from '@renderer/ui';
import type { RestaurantChange } from '@shared/schemas/restaurant';
import { IpcChannel } from '@shared/types/ipc.types';
import type { Restaurant } from '@shared/types/records';
import { changesOf } from '@shared/utils/changes';
import { parseJson } from '@shared/utils/json';
import { ExternalLink, Link } from 'lucide-react';
import { Controller, useForm } from 'react-hook-form';

import { type Profile, profileSchema, readProfile } from '../restaurant-profile';
import { syncWebMenu } from '../sync-web-menu';
import { useWebMenuLink } from '../useWebMenuLink';
import { AddressFields } from './AddressFields';
import { LogoField } from './LogoField';
import { SaveBar } from './SaveBar';

export default function RestaurantTab() {
  const restaurant = useRequest(IpcChannel.RESTAURANT_GET, [], { reloadOn: ['restaurant:updated'] });
  // Stays falsy when there is no error, so the spread below overrides `error` with a message only
  // after a failed request.
  const error = restaurant.error && `Failed to load restaurant data. ${restaurant.error}`;
  return (
    <Loaded request={{ ...restaurant, error }} skeleton={<output className="text-muted">Carregando...</output>}>
      {(stored) => stored && <ProfileForm stored={stored} onSaved={restaurant.reload} />}
    </Loaded>
  );
}

/**
 * Needs a stored record, which is why the parent renders it only once `stored` is there. `onSaved`
 * must return the promise of the reload, because `save` waits for it before it drops the edited
 * hours.
 */
function ProfileForm({ stored, onSaved }: { stored: Restaurant; onSaved: () => Promise<void> }) {
  const { invoke } = useIpc();
  const form = useForm({
    resolver: zodResolver(profileSchema),
    defaultValues: readProfile(stored),
    // When another window saves the profile, the form shows the new values, except in fields that the user has edited.
    values: readProfile(stored),
    resetOptions: { keepDirtyValues: true },
  });
  // The week is kept outside the form, so `formState.isDirty` knows nothing of it. Code that asks
  // for unsaved changes has to check `hours.hasChanged` too.
  const hours = useChanges(readWeek(stored.openingHours));
  const { control, handleSubmit, formState, getValues } = form;
  const webMenu = useWebMenuLink();

  // Runs after the profile has passed `profileSchema`. The opening hours aren't part of that
  // schema, so they are checked here, before anything is sent. The form counts as submitting until
  // the returned promise settles, so the save button shows its loading state during the reload and
  // the sync as well.
  async function save(profile: Profile) {
    if (!checkTimes(hours.values)) return;
    // Both sides have the shape that `readProfile` gives, so a difference between the raw record
    // and the form's values doesn't count as an edit. If the user changed just the phone,
    // `changes` holds just the phone.
    const changes: RestaurantChange = changesOf(readProfile(stored), profile);
    // With no readable stored hours, the comparison starts from an empty object, and then the
    // whole week is sent. If only Monday is stored and the user edits Tuesday, Monday is left out,
    // while Tuesday and the other missing days are sent.
    const keptDays = parseJson(stored.openingHours) ?? {};
    // Save the edited days and those that aren't stored yet, because a missing day would count as closed.
    if (hours.hasChanged) changes.openingHours = JSON.stringify(changesOf(keptDays, hours.values));
    // After a failed update the form isn't reset and the edited hours are kept, so the user can
    // try again.
    if (!(await orToast(invoke(IpcChannel.RESTAURANT_UPDATE, changes, 'changes'), 'Erro ao salvar'))) return;
    // Makes the saved values the form's new defaults. Without this the fields would still count as
    // dirty, and leaving the tab would ask for a confirmation.
    form.reset(profile);
    await onSaved();
    hours.dropSaved();
    await syncWebMenu('Configurações do restaurante salvas');
  }

  return (
    <form
      noValidate
      className="@container"
      onSubmit={(event) => void handleSubmit(save, ({ addressZip }) => toast.invalid(addressZip!.message!))(event)}
    >
      <div className="grid items-start gap-5 @4xl:grid-cols-[1fr_27rem]">
        <Card title="Dados e Endereço do Estabelecimento" className="@container">
          <div className="grid grid-cols-12 gap-4 *:col-span-12">
            <Controller control={control} name="logoPath" render={({ field }) => <LogoField {...field} />} />

            <div className="flex flex-wrap items-end gap-3">
              <FormField control={control} name="name" label="Nome do Restaurante" className="flex-1 basis-60">
                {(field) => <TextInput {...field} />}
              </FormField>
              {webMenu.address && (
                <>
                  <Button
                    icon={Link}
                    title="Atualizar link do Cardápio Digital com base no nome do restaurante"
                    onClick={() => webMenu.renew(getValues('name'))}
                  >
                    Atualizar Link
                  </Button>
                  <WebMenuAddress address={webMenu.address} />
                </>
              )}
            </div>

            <FormField control={control} name="cnpj" label="CNPJ (Opcional)" className="@lg:col-span-6">
              {(field) => <TextInput {...field} />}
            </FormField>
            <FormField control={control} name="phone" label="Telefone" className="@lg:col-span-6">
              {(field) => <TextInput {...field} type="tel" />}
            </FormField>
            <AddressFields form={form} />
            <FormField control={control} name="farewellMessage" label="Texto ao finalizar pedido">
              {(field) => <TextArea {...field} placeholder="Obrigado pela preferência! Volte sempre." />}
            </FormField>
          </div>
        </Card>

        <Card
          title="Horário de Funcionamento"
          description="Defina o expediente para automatizar a disponibilidade do bot."
        >
          <OpeningHoursEditor value={hours.values} onChange={hours.change} />
        </Card>
      </div>
      <SaveBar hasChanged={formState.isDirty || hours.hasChanged} type="submit" loading={formState.isSubmitting}>
        Salvar Dados do Restaurante
      </SaveBar>
    </form>
  );
}

/**
 * A click on the address selects all of it for copying, and the icon next to it opens the address
 * in a new window.
 */
function WebMenuAddress({ address }: { address: string }) {
  return (
    <p className="text-muted w-full text-sm">
      Endereço Atual: <span className="text-ink font-mono break-all select-all">{address}</span>{' '}
      <a
        href={address}
        target="_blank"
        rel="noopener noreferrer"
        aria-label="Abrir o cardápio digital"
        className="touch-area text-brand inline-block align-middle"
      >
        <ExternalLink aria-hidden className="size-4" />
      </a>
    </p>
  );
}
