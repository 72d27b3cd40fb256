import { create } from 'zustand';

interface UpdateState {
  status: 'idle' | 'checking' | 'available' | 'downloading' | 'ready' | 'error';
  latestVersion: string;
  /** How much of the installer has arrived, in percent. */
  progress: number;
  /** The user put the update off until the next start. */
  isIgnored: boolean;
  /** Where the downloaded installer lies. */
  downloadPath: string | null;

  setStatus: (status: UpdateState['status']) => void;
  setLatestVersion: (latestVersion: string) => void;
  setProgress: (progress: number) => void;
  setIgnored: (isIgnored: boolean) => void;
  setDownloadPath: (downloadPath: string | null) => void;
}

/** What the interface knows of a newer version of the program. */
export const useUpdateStore = create<UpdateState>()((set) => ({
  status: 'idle',
  latestVersion: '1.0.0',
  progress: 0,
  isIgnored: false,
  downloadPath: null,

  setStatus: (status) => set({ status }),
  setLatestVersion: (latestVersion) => set({ latestVersion }),
  setProgress: (progress) => set({ progress }),
  setIgnored: (isIgnored) => set({ isIgnored }),
  setDownloadPath: (downloadPath) => set({ downloadPath }),
}));
