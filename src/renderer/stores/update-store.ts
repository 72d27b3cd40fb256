import { create } from 'zustand';

interface UpdateState {
  status: 'idle' | 'checking' | 'available' | 'downloading' | 'ready' | 'error';
  latestVersion: string;
  /** How much of the installer has been downloaded, in percent. */
  progress: number;
  /** True if the user has postponed the update. It is offered again at the next start. */
  isIgnored: boolean;
  /** The path of the downloaded installer. Null until it is downloaded. */
  downloadPath: string | null;

  setStatus: (status: UpdateState['status']) => void;
  setLatestVersion: (latestVersion: string) => void;
  setProgress: (progress: number) => void;
  setIgnored: (isIgnored: boolean) => void;
  setDownloadPath: (downloadPath: string | null) => void;
}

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
