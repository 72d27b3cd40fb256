import { useState } from 'react';

/** Lets a group of buttons run only one action at a time. The other buttons are disabled meanwhile. */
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
