/*
 * Renders the form that creates or edits a supplier, built from a table of sections and fields.
 * Typed text is kept apart from the stored record, as a map of changes laid over it, and textOf()
 * joins the two for display and validation. Saving sends that map to the update or create channel,
 * depending on whether there is an id. After a success the dialog closes before the parent's
 * callback runs.
 */
import { RecordDialog } from '@renderer/components/shared/RecordDialog';
import { orToast, useIpc, useRequest } from '@renderer/lib';
import { Field, TextInput, type TextInputProps, toast } from '@renderer/ui';
import { isEmail } from '@shared/schemas/fields';
import type { NewSupplier } from '@shared/schemas/purchasing';
import { IpcChannel } from '@shared/types/ipc.types';
import { useState } from 'react';

/**
 * Ties the table, the changes and the lookups to the keys of the schema, so a misspelt or removed
 * field fails to compile.
 */
type FieldName = keyof NewSupplier;
/**
 * The rendering code takes out name, label and className and spreads the rest on the text input,
 * so an option added here reaches the input without further code.
 */
interface SupplierField extends Pick<TextInputProps, 'type' | 'maxLength'> {
  name: FieldName;
  label: string;
  placeholder: string;
  /** The field's width in the grid, which has 12 columns. */
  className: string;
}

/**
 * Written out in full because Tailwind finds class names by scanning the source text. A name put
 * together at run time, such as one with the number inserted, would get no CSS.
 */
const HALF = 'sm:col-span-6';
const THIRD = 'sm:col-span-4';
const QUARTER = 'sm:col-span-3';

/**
 * The order here is the order on the screen. The widths fill rows of 12 columns: street 8 + number
 * 4, then complement 6 + district 6, then city 6 + state 3 + postcode 3. A field that is added or
 * resized shifts the ones after it in its section.
 */
const SECTIONS: { title: string; fields: SupplierField[] }[] = [
  {
    title: 'Identificação Geral',
    fields: [
      {
        name: 'name',
        label: 'Razão Social / Nome Comercial',
        placeholder: 'Ex: Comercial de Bebidas LTDA',
        className: HALF,
      },
      { name: 'tradeName', label: 'Nome Fantasia', placeholder: 'Ex: Distribuidora Sol', className: HALF },
      { name: 'cnpj', label: 'CNPJ / CPF', placeholder: 'Ex: 00.000.000/0000-00', className: THIRD },
      { name: 'ie', label: 'Inscrição Estadual (I.E.)', placeholder: 'Ex: Isento ou número', className: THIRD },
      { name: 'im', label: 'Inscrição Municipal (I.M.)', placeholder: 'Opcional', className: THIRD },
    ],
  },
  {
    title: 'Contato e Comunicação',
    fields: [
      {
        name: 'contactName',
        label: 'Nome do Contato / Representante',
        placeholder: 'Ex: Marta Lima',
        className: HALF,
      },
      {
        name: 'phone',
        label: 'Telefone Principal',
        placeholder: 'Ex: (11) 99999-9999',
        type: 'tel',
        className: QUARTER,
      },
      { name: 'phone2', label: 'Telefone Secundário', placeholder: 'Opcional', type: 'tel', className: QUARTER },
      { name: 'email', label: 'E-mail', placeholder: 'Ex: vendas@exemplo.com', type: 'email', className: HALF },
      { name: 'website', label: 'Website', placeholder: 'Ex: www.exemplo.com', className: HALF },
    ],
  },
  {
    title: 'Endereço de Faturamento',
    fields: [
      {
        name: 'addressStreet',
        label: 'Logradouro (Rua/Av)',
        placeholder: 'Ex: Avenida Paulista',
        className: 'sm:col-span-8',
      },
      { name: 'addressNumber', label: 'Número', placeholder: 'Ex: 1000', className: THIRD },
      { name: 'addressComplement', label: 'Complemento', placeholder: 'Ex: Sala 42', className: HALF },
      { name: 'addressNeighborhood', label: 'Bairro', placeholder: 'Ex: Bela Vista', className: HALF },
      { name: 'addressCity', label: 'Cidade', placeholder: 'Ex: São Paulo', className: HALF },
      {
        name: 'addressState',
        label: 'Estado (UF)',
        placeholder: 'Ex: SP',
        maxLength: 2,
        className: QUARTER,
      },
      { name: 'addressZip', label: 'CEP', placeholder: 'Ex: 01311-100', className: QUARTER },
    ],
  },
  {
    title: 'Condições Gerais de Fornecimento',
    fields: [
      {
        name: 'paymentTerms',
        label: 'Condição de Pagamento Padrão',
        placeholder: 'Ex: 30 dias boleto, à vista PIX',
        className: HALF,
      },
      {
        name: 'notes',
        label: 'Observações Internas',
        placeholder: 'Instruções especiais de entrega, limites faturamento...',
        className: HALF,
      },
    ],
  },
];

interface SupplierModalProps {
  /** The supplier to edit. Missing for a new one. */
  supplierId?: number;
  onClose: () => void;
  onSuccess: () => unknown;
}

export function SupplierModal({ supplierId, onClose, onSuccess }: SupplierModalProps) {
  const { invoke } = useIpc();
  // A new supplier has no record to read, so null takes the place of the arguments. After a
  // reload, untouched fields show the fresh values while edited ones keep the typed text.
  const stored = useRequest(IpcChannel.SUPPLIER_GET, supplierId ? [supplierId] : null, {
    reloadOn: ['supplier:updated'],
  });
  // Holds an entry for each field that was edited, even if the text was typed back to its old
  // value. The state code is stored in upper case, so "sp" becomes "SP".
  const [changes, setChanges] = useState<Partial<Record<FieldName, string>>>({});
  // Turned on by the first attempt to save and left on. From then on errors follow the typing,
  // while a form that was just opened shows none.
  const [showsErrors, setShowsErrors] = useState(false);
  // Uses ?? and not ||, so a cleared field stays empty. With a stored phone and a change of '',
  // the result is '' and the old number does not come back.
  const textOf = (name: FieldName) => changes[name] ?? stored.data?.[name] ?? '';

  // Only the name and the e-mail have rules. The name must contain more than spaces; the e-mail
  // may be empty but must be well formed once there is text. A field with a new rule must also be
  // added to the check in save(), which asks for these two by name.
  function errorOf(name: FieldName): string | undefined {
    if (name === 'name' && !textOf(name).trim()) return 'Informe o nome do fornecedor';
    if (name === 'email' && textOf(name) && !isEmail(textOf(name))) return 'Este não é um endereço de e-mail';
    return undefined;
  }

  async function save() {
    setShowsErrors(true);
    if (errorOf('name') || errorOf('email')) return;
    // Send only the changed fields, because someone else may be editing the same supplier.
    const request = supplierId
      ? invoke(IpcChannel.SUPPLIER_UPDATE, { id: supplierId, data: changes })
      : invoke(IpcChannel.SUPPLIER_CREATE, { ...changes, name: textOf('name') });
    // Compares with false itself, so any other result, including undefined or null, goes on as a
    // success.
    if ((await orToast(request, 'Erro ao salvar')) === false) return;
    toast.success(`Fornecedor ${supplierId ? 'atualizado' : 'cadastrado'} com sucesso!`);
    onClose();
    // Awaited last, so the dialog is gone while the parent reloads, and the save settles only when
    // that is done.
    await onSuccess();
  }

  return (
    <RecordDialog
      size="lg"
      title={supplierId ? 'Editar Cadastro de Fornecedor' : 'Cadastrar Novo Fornecedor'}
      needs={supplierId ? [stored] : []}
      failure="Erro ao carregar dados do fornecedor."
      submitLabel="Salvar Fornecedor"
      savingLabel="Salvando..."
      onClose={onClose}
      onSubmit={save}
    >
      {() => (
        <div className="space-y-6">
          {SECTIONS.map(({ title, fields }) => (
            <section key={title}>
              <h3 className="mb-3 font-bold">{title}</h3>
              <div className="grid gap-4 sm:grid-cols-12">
                {fields.map(({ name, label, className, ...input }) => (
                  <Field
                    key={name}
                    label={label}
                    required={name === 'name'}
                    error={showsErrors ? errorOf(name) : undefined}
                    className={className}
                  >
                    <TextInput
                      {...input}
                      autoComplete="off"
                      value={textOf(name)}
                      onChange={(text) =>
                        setChanges((last) => ({ ...last, [name]: name === 'addressState' ? text.toUpperCase() : text }))
                      }
                    />
                  </Field>
                ))}
              </div>
            </section>
          ))}
        </div>
      )}
    </RecordDialog>
  );
}
