import { z } from 'zod';

import { STAFF_ROLES } from '../types/values';
import { flag, recordId, text } from './fields';

const fields = z.object({
  name: text('Nome').trim().min(1, 'Informe o nome'),
  role: z.enum(STAFF_ROLES, 'Cargo desconhecido'),
  active: flag('Ativo'),
});

const pin = z
  .union([z.string(), z.number().transform(String)], 'Informe o PIN')
  .pipe(z.string().min(1, 'Informe o PIN'));

export const newTeamMember = fields.partial({ role: true, active: true }).extend({ pin });

/** A change to a team member. If `pin` is missing or empty, the old PIN stays. */
export const teamMemberChange = z.object({
  id: recordId,
  data: fields.partial().extend({ pin: pin.or(z.literal('')).nullish() }),
});

export type NewTeamMember = z.input<typeof newTeamMember>;
export type TeamMemberChange = z.input<typeof teamMemberChange>;
