import { useState } from 'react';

/**
 * For a group of buttons of which only one action may run at a time. The others are disabled while it runs:
 *
 *     <Button {...buttonProps('upload')} onClick={() => run('upload', upload)}>
 */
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
    buttonProps: (task: Task) => ({ loading: running === task, disabled: running !== null && running !== task }),
  };
}
