import type { StreamChatConfig } from '../../../shared/types/chat';

/** The window's chat client. So far it only knows the model; sending is still to come. */
export class AIService {
  constructor(public config: StreamChatConfig) {}

  updateConfig(config: StreamChatConfig): void {
    this.config = config;
  }
}
