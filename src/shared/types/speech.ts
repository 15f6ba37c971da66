export interface TTSVoice {
  id: string;
  name: string;
  gender?: 'male' | 'female' | 'neutral';
}

export interface TTSAuthVar {
  label: string;
  required?: boolean;
  default?: string;
}

/** A speech endpoint described as a template; texts of `request` may hold placeholders such as "{{text}}". */
export interface TTSProviderConfig {
  id: string;
  name: string;
  active?: boolean;
  defaultVoice?: string;
  outputPath?: string;
  request: {
    url: string;
    method: string;
    headers: Record<string, string>;
    body: Record<string, unknown>;
  };
  response: {
    type: 'base64_json' | 'binary_stream' | 'sse_json';
    /** Where the audio stands in a "base64_json" answer, e.g. "data.audio". */
    audio_path?: string;
  };
  voices: TTSVoice[];
  auth_vars: Record<string, TTSAuthVar>;
  test?: { text: string; voice: string };
}

export interface TTSProviderRuntime extends TTSProviderConfig {
  auth_values: Record<string, string>;
}

export interface TTSProviderPreset {
  id: string;
  name: string;
  description: string;
  region: 'cn' | 'global';
  provider: TTSProviderConfig;
}

export interface TTSProviderSettings {
  activeProvider: string | null;
  providers: TTSProviderRuntime[];
  presets: TTSProviderPreset[];
}

export interface TTSSynthesisResult {
  success: boolean;
  filePath?: string;
  fileName?: string;
  textLength?: number;
  voiceType?: string;
  /** Another speed was asked for, which the provider's template does not take. */
  ignoresSpeed?: boolean;
  error?: string;
}
