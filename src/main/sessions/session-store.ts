import { sessionsDirOf } from './data-folders';
import { MarigroveSessionManager } from './session-manager';
import { pathsWithId } from './session-paths';

/** Cache of the open conversations by id. */
export class SessionStore {
  private readonly managers = new Map<string, MarigroveSessionManager>();

  get(sessionId: string): MarigroveSessionManager | undefined {
    return this.managers.get(sessionId);
  }

  register(sessionId: string, manager: MarigroveSessionManager): void {
    this.managers.set(sessionId, manager);
  }

  unregister(sessionId: string): void {
    this.managers.delete(sessionId);
  }

  clear(): void {
    this.managers.clear();
  }

  /** Path of the session file, or undefined. */
  pathOf(sessionId: string, vaultPath: string): string | undefined {
    return (
      this.managers.get(sessionId)?.getSessionFile() ?? pathsWithId(sessionId, sessionsDirOf(vaultPath))[0]
    );
  }

  /**
   * Finds the conversation by its id or a part of it, and fails with "Session not found: …". The path, where the caller
   * knows it, saves listing the folder.
   */
  async getOrOpen(
    sessionId: string,
    vaultPath: string,
    knownPath?: string,
  ): Promise<MarigroveSessionManager> {
    const ownPath = this.managers.get(sessionId)?.getSessionFile() ?? knownPath;
    for (const path of ownPath ? [ownPath] : pathsWithId(sessionId, sessionsDirOf(vaultPath))) {
      const manager = await MarigroveSessionManager.open(path, vaultPath).catch(() => undefined);
      if (!manager) continue;
      // Cached under its complete id, also when only a part was requested. A concurrent call may have cached it
      // already.
      const id = manager.getSessionId();
      const shared = this.managers.get(id) ?? manager;
      this.managers.set(id, shared);
      return shared;
    }
    this.managers.delete(sessionId);
    throw new Error(`Session not found: ${sessionId}`);
  }
}

export const sessionStore = new SessionStore();
