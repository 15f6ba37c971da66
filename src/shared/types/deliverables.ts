/** An output of a conversation, shown as a card. */
export interface Deliverable {
  id: string;
  type: 'document' | 'image' | 'chart' | 'html' | 'audio' | 'video' | 'data';
  title: string;
  source: 'canvas' | 'file' | 'inline' | 'url';
  /** A canvas id, a file path with "/" or an address, as `source` says. */
  sourceRef?: string;
  content?: string;
  /** A short hint such as "3-page report". */
  preview?: string;
  metadata?: { language?: string; dimensions?: string; duration?: string; format?: string };
  /** An ISO time. */
  createdAt: string;
  conversationId: string;
}
