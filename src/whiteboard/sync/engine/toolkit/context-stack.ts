import { getAuthorId, getEnvironment, type Environment } from '../context';
import { execute, isRunning, newRun } from '../synced';

/** What model code runs for. Contexts nest; when one ends, the one around it holds again. */
class ContextStackImplement {
  /** None outside actions and reads. */
  get current(): { authorId: number; environment: Environment } | undefined {
    return isRunning() ? { authorId: getAuthorId(), environment: getEnvironment() } : undefined;
  }

  /** Reads the model as a member sees it. Nothing can be written: only an image opens an action. */
  readAs<T>(authorId: number, work: () => T): T {
    return execute(newRun(authorId, 'read', { reads: true }), work);
  }
}

export const contextStack = /* @__PURE__ */ new ContextStackImplement();
