import type { ImageProviderConfig, ProviderConfig } from './settings';

export interface ImageGenOptions {
  prompt: string;
  width?: number;
  height?: number;
  model?: string;
  quality?: string;
  style?: string;
}

export type ImageGenResult =
  | {
      success: true;
      /** Absolute, with "/" on every system. */
      filePath: string;
      fileName: string;
      mimeType: string;
      providerName: string;
      model: string;
      prompt: string;
      revisedPrompt?: string;
    }
  | {
      success: false;
      error: 'NOT_CONFIGURED' | 'VAULT_NOT_CONFIGURED' | 'GENERATION_FAILED';
      message: string;
    };

export interface ImageProviderList {
  providers: ImageProviderConfig[];
  defaultProviderId: string;
  /** By preset id. */
  descriptions: Record<string, string>;
  /** The LLM endpoints whose address and key an image provider can borrow. */
  globalProviders: ProviderConfig[];
}
