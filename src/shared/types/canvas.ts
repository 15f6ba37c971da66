export interface CanvasCreateParams {
  title: string;
  content: string;
  identifier: string;
  conversationId: string;
}

/** Times are ISO texts; a text that the file lacks is empty. */
export interface CanvasMeta {
  title: string;
  status: 'draft' | 'published';
  conversationId: string;
  identifier: string;
  createdAt: string;
  updatedAt: string;
}

export interface CanvasRecord {
  id: string;
  meta: CanvasMeta;
  content: string;
  relativePath: string;
}

export interface CanvasVersionEntry {
  timestamp: string;
  source: 'ai' | 'user';
}
