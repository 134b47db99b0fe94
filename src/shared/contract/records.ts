import type { ProviderStatus } from '../agents/providerStatus';
import type { SettingsSnapshot } from '../settings/records';

/** Answer of a settings edit. A refused edit also brings the settings that hold, where they are known. */
export type SettingsAnswer =
  | { ok: true; snapshot: SettingsSnapshot; providerStatus: ProviderStatus; keptAs?: string }
  | { ok: false; error: string; snapshot?: SettingsSnapshot; providerStatus?: ProviderStatus };

export type OpenFileResult = { ok: true; path: string } | { ok: false; path: string; error: string };

export interface CaptureSource {
  id: string;
  name: string;
  kind: 'screen' | 'window';
}

export type CaptureSourcesResult = { ok: boolean; sources: CaptureSource[]; error?: string };

export type CaptureResult =
  | {
      ok: true;
      /** The picture as PNG. */
      dataBase64: string;
      width: number;
      height: number;
      sourceId?: string;
      sourceTitle?: string;
      sourceKind?: CaptureSource['kind'];
      sources?: CaptureSource[];
    }
  | { ok: false; error: string; requiresSelection?: boolean; sources?: CaptureSource[] };
