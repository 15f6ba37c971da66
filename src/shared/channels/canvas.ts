/*
 * Types the requests for creating, reading, changing, publishing and listing canvases and for
 * reading their versions. All of them are requests, so nothing here announces a change made
 * elsewhere.
 */
import { request } from '../channel';
import type { CanvasCreateParams, CanvasRecord, CanvasVersionEntry } from '../types/canvas';

/**
 * Versions are asked for by canvasId, the other single-canvas requests by identifier. Both are
 * plain strings, so the compiler lets a mix-up pass.
 */
export const CANVAS_CHANNELS = {
  CANVAS_CREATE: request<[params: CanvasCreateParams], CanvasRecord>('canvas:create'),
  CANVAS_READ: request<[identifier: string, conversationId?: string], CanvasRecord | null>('canvas:read'),
  CANVAS_UPDATE: request<[identifier: string, content: string], CanvasRecord | null>('canvas:update'),
  CANVAS_PUBLISH: request<[identifier: string, targetFolder?: string], { publishedPath: string } | null>(
    'canvas:publish',
  ),
  CANVAS_LIST: request<[conversationId: string], CanvasRecord[]>('canvas:list'),
  CANVAS_VERSIONS: request<[canvasId: string], CanvasVersionEntry[]>('canvas:versions'),
  CANVAS_VERSION_READ: request<[canvasId: string, versionIndex: number], string | null>(
    'canvas:version-read',
  ),
};
