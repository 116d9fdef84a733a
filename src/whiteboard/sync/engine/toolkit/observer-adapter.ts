import { _isComputingDerivation, createAtom, runInAction, type IAtom } from 'mobx';

/** What makes the fields of synced objects observable state. One for the page, as the model's classes are. */
export const StateObserverAdapter = {
  /** Observers see all changes of `update` together. */
  observeUpdate: (update: () => void): void => runInAction(update),
  create: (target: { identifier: string }): IAtom => createAtom(target.identifier),
  /** Most reads come from no reaction, and need no observer. */
  isObserving: (): boolean => _isComputingDerivation(),
};
