import { Button, Dialog } from '@renderer/ui';
import type { CloudLink, MenuChoice } from '@shared/channels/auth';
import { CloudAlert } from 'lucide-react';

/** After these results of a sign-in, the owner must choose between the cloud's menu and this computer's menu. */
export type OpenQuestion = Extract<CloudLink, 'two-menus' | 'unreadable-menu'>;

export const isQuestion = (link: CloudLink | undefined): link is OpenQuestion =>
  link === 'two-menus' || link === 'unreadable-menu';

const QUESTIONS: Record<OpenQuestion, { title: string; description: string }> = {
  'two-menus': {
    title: 'Qual cardápio vale?',
    description:
      'Sua conta na nuvem tem um cardápio, e este computador tem outro. O que você não escolher será substituído. O que faltar neste computador, como cupons e endereço, vem da conta.',
  },
  'unreadable-menu': {
    title: 'O cardápio da nuvem não pôde ser lido',
    description:
      'Para que ele não se perca, o restaurante ainda não foi conectado à conta. O suporte pode recuperá-lo; se você não precisa mais dele, clique em "Usar o deste computador".',
  },
};

interface MenuQuestionProps {
  question: OpenQuestion;
  busy: boolean;
  onChoose: (menu: MenuChoice) => void;
  onPostpone: () => void;
}

export function MenuQuestion({ question, busy, onChoose, onPostpone }: MenuQuestionProps) {
  return (
    <Dialog
      icon={CloudAlert}
      tone="warning"
      {...QUESTIONS[question]}
      busy={busy}
      initialFocus="dialog"
      onClose={onPostpone}
      footer={
        <>
          <Button onClick={() => onChoose('local')}>Usar o deste computador</Button>
          {question === 'two-menus' && <Button onClick={() => onChoose('cloud')}>Usar o da nuvem</Button>}
          <Button variant="primary" onClick={onPostpone}>
            Decidir depois
          </Button>
        </>
      }
    />
  );
}
