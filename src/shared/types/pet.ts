import type { ChatStatus } from './chat';
import type { PetConfig } from './settings';

/** What one conversation is doing, as the pet's bubble shows it. */
export interface PetChatItem {
  id: string;
  conversationId: string;
  title?: string;
  text: string;
  status: ChatStatus;
  updatedAt: number;
}

export interface PetChatState {
  /** At most two, the newest first. */
  items: PetChatItem[];
}

export type PetAnimationId =
  | 'idle'
  | 'running-right'
  | 'running-left'
  | 'waving'
  | 'jumping'
  | 'failed'
  | 'waiting'
  | 'running'
  | 'review';

export interface PetAnimation {
  id: PetAnimationId;
  /** The animation's row in the spritesheet. */
  row: number;
  frames: number;
  durationMs: number;
}

export interface PetManifest {
  id: string;
  name: string;
  description: string;
  rootPath: string;
  spritesheetPath: string;
  frame: { width: number; height: number; columns: number; rows: number };
  animations: PetAnimation[];
}

export interface PetPackage extends PetManifest {
  source: 'codex-home' | 'imported';
}

export interface PetLibraryState {
  config: PetConfig;
  pets: PetPackage[];
}
