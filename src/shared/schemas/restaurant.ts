import { z } from 'zod';

import { count, flag, jsonList, jsonRecord, number, reais, text, time } from './fields';

const word = (field: string) => text(field).nullable();

/** A change to the restaurant's data. Fields that are left out stay as they are. */
export const restaurantChange = z
  .object({
    name: text('Nome'),
    cnpj: word('CNPJ'),
    phone: word('Telefone'),
    address: word('Endereço'),
    addressStreet: word('Rua'),
    addressNumber: word('Número'),
    addressComplement: word('Complemento'),
    addressNeighborhood: word('Bairro'),
    addressCity: word('Cidade'),
    addressState: word('Estado'),
    addressZip: word('CEP'),
    logoPath: word('Logotipo'),
    openingHours: jsonRecord('Horários'),
    welcomeMessage: word('Mensagem de boas-vindas'),
    farewellMessage: word('Mensagem de despedida'),
    aiEnabled: flag('Atendente virtual'),
    aiPersona: word('Persona do atendente virtual'),
    aiTimeoutMinutes: count('Tempo do atendente virtual'),
    deliveryEnabled: flag('Entregas'),
    minOrderValue: reais('Pedido mínimo'),
    deliveryFee: reais('Taxa de entrega'),
    deliveryRadiusKm: number('Raio de entrega').min(0, 'Raio de entrega: não pode ser negativo'),
    pixKey: word('Chave Pix'),
    acceptedPayments: jsonList('Formas de pagamento'),
    tableCount: count('Mesas'),
    serviceFeePercent: number('Taxa de serviço')
      .min(0, 'Taxa de serviço: não pode ser negativa')
      .max(100, 'Taxa de serviço: no máximo 100%'),
    useCashControl: flag('Controle de caixa'),
    createdAt: time('Criado em'),
    updatedAt: time('Atualizado em'),
  })
  .partial();

export type RestaurantChange = z.input<typeof restaurantChange>;
