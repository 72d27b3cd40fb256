import { useState } from 'react';

/** Several buttons of which one works at a time: `<Button {...look('upload')} onClick={() => run('upload', upload)}>` */
export function useTasks<Task extends string>() {
  const [running, setRunning] = useState<Task | null>(null);
  return {
    run: async (task: Task, action: () => unknown): Promise<void> => {
      setRunning(task);
      try {
        await action();
      } finally {
        setRunning(null);
      }
    },
    look: (task: Task) => ({ loading: running === task, disabled: running !== null && running !== task }),
  };
}
