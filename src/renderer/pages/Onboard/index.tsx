import { BrandPanel } from '@renderer/components/shared/BrandPanel';
import { ProgressBar } from '@renderer/ui';
import type { CloudLink } from '@shared/channels/auth';
import { useState } from 'react';

import { AccountStep } from './components/AccountStep';
import { CloudNotice } from './components/CloudNotice';
import { DoneStep } from './components/DoneStep';
import { HoursStep } from './components/HoursStep';
import { IfoodStep } from './components/IfoodStep';
import { MenuStep } from './components/MenuStep';
import { RestaurantStep } from './components/RestaurantStep';
import { StepRail } from './components/StepRail';
import { WhatsAppStep } from './components/WhatsAppStep';
import { STEPS, type StepName } from './steps';

/**
 * The wizard of the first start. It creates the first account and sets the restaurant up. There is no way back to
 * earlier steps.
 */
export default function OnboardPage({ onComplete }: { onComplete: () => void }) {
  const [step, setStep] = useState<StepName>('account');
  const [account, setAccount] = useState<{ email: string; cloud: CloudLink }>({ email: '', cloud: 'connected' });
  const number = STEPS.findIndex(({ name }) => name === step) + 1;

  return (
    <div className="bg-surface flex h-full">
      <BrandPanel className="hidden w-96 shrink-0 lg:flex">
        <StepRail current={number} />
      </BrandPanel>
      <main className="flex min-w-0 flex-1 flex-col">
        <ProgressBar
          label={`Passo ${number} de ${STEPS.length}`}
          value={(number / STEPS.length) * 100}
          className="*:h-1.5 *:rounded-none"
        />
        <div className="flex flex-1 overflow-y-auto p-5 sm:p-8">
          <div className="m-auto w-full max-w-2xl">
            <p className="text-muted mb-2 text-sm font-semibold lg:hidden">
              Passo {number} de {STEPS.length}
            </p>
            {step === 'account' && (
              <AccountStep
                onDone={(email, cloud) => {
                  setAccount({ email, cloud });
                  setStep('restaurant');
                }}
              />
            )}
            {step === 'restaurant' && <CloudNotice link={account.cloud} />}
            {step === 'restaurant' && <RestaurantStep onDone={() => setStep('hours')} />}
            {step === 'hours' && <HoursStep onDone={() => setStep('whatsapp')} />}
            {step === 'whatsapp' && <WhatsAppStep onDone={() => setStep('menu')} />}
            {step === 'menu' && <MenuStep onDone={() => setStep('ifood')} />}
            {step === 'ifood' && <IfoodStep accountEmail={account.email} onDone={() => setStep('done')} />}
            {step === 'done' && <DoneStep onDone={onComplete} />}
          </div>
        </div>
      </main>
    </div>
  );
}
