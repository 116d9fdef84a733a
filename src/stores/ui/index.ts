import { actionBound, computed, makeObservable, observable, observableRef, reaction } from 'mobx';
import { BehaviorSubject } from 'rxjs';
import { v4 as uuid } from 'uuid';
import { redact } from '../../base/redact';
import type { AppStore } from '../root/app-store';
import type { Language } from '../root/params';
import type { AppPlugin } from './app-plugin';
import type { DialogEvent, DialogEvents, PropsOf, ToastEvent, ToastEvents } from './events';
import type { AddDialog, DialogEntry, ToastEntry, ToastType } from './queues';

/**
 * What the whole classroom shows: toasts, dialogs, and a few switches. Stores name what happened;
 * the screens listen, find the text or the dialog, and queue it here.
 */
export class UIStore {
  language: Language = 'zh';
  /** The room is being joined. */
  loading = false;
  chatCollapse = false;
  /** The browser plays no sound before the user's first gesture. */
  isSoundHeldBack = false;
  /** At least one personal file of the cloud disk is ticked. */
  checked = false;
  dialogQueue: DialogEntry[] = [];
  toastQueue: ToastEntry[] = [];
  readonly activeAppPlugins = observable.set<AppPlugin>([], { deep: false });
  /** End only your own subscription: others listen as well. */
  readonly toast$ = new BehaviorSubject<ToastEvent>({});
  readonly dialog$ = new BehaviorSubject<DialogEvent>({});
  /** Ends what the store observes of itself. */
  readonly dispose: () => void;

  constructor(appStore: AppStore) {
    makeObservable(this, {
      language: observable,
      loading: observable,
      chatCollapse: observable,
      isSoundHeldBack: observable,
      checked: observable,
      dialogQueue: observableRef,
      toastQueue: observableRef,
      isDesktopShell: computed,
      fireToast: actionBound,
      fireDialog: actionBound,
      addToast: actionBound,
      removeToast: actionBound,
      addDialog: actionBound,
      removeDialog: actionBound,
      toggleChatMinimize: actionBound,
      startLoading: actionBound,
      stopLoading: actionBound,
      updateChecked: actionBound,
      addAppPlugin: actionBound,
      removeAppPlugin: actionBound,
      setLanguage: actionBound,
      showAutoplayNotification: actionBound,
      hideAutoplayNotification: actionBound,
      reset: actionBound,
    });
    this.dispose = reaction(
      () => this.chatCollapse,
      (collapsed) => {
        if (!collapsed) appStore.roomStore.resetUnreadMessageCount();
      },
    );
  }

  get isDesktopShell(): boolean {
    return Boolean(globalThis.isDesktopShell);
  }

  /** With `fireDialog`, the one way for a store to tell the user something. */
  fireToast<K extends keyof ToastEvents>(eventName: K, ...[props]: PropsOf<ToastEvents[K]>): void {
    this.toast$.next({ eventName, props } as ToastEvent);
  }

  fireDialog<K extends keyof DialogEvents>(eventName: K, ...[props]: PropsOf<DialogEvents[K]>): void {
    console.log('fire dialog ', eventName, redact(props));
    this.dialog$.next({ eventName, props } as DialogEvent);
  }

  addToast(desc: string, type: ToastType): string {
    const id = uuid();
    this.toastQueue = [...this.toastQueue, { id, desc, type }];
    return id;
  }

  removeToast(id: string): string {
    this.toastQueue = this.toastQueue.filter((toast) => toast.id !== id);
    return id;
  }

  addDialog: AddDialog = (component, ...[props]) => {
    const id = props?.id || uuid();
    const entry = { id, component: component as DialogEntry['component'], props };
    this.dialogQueue = [...this.dialogQueue, entry];
    return id;
  };

  removeDialog(id: string): void {
    this.dialogQueue = this.dialogQueue.filter((dialog) => dialog.id !== id);
  }

  toggleChatMinimize(): void {
    this.chatCollapse = !this.chatCollapse;
  }

  setLanguage(language: Language): void {
    this.language = language;
  }

  startLoading(): void {
    this.loading = true;
  }

  stopLoading(): void {
    this.loading = false;
  }

  updateChecked(checked: boolean): void {
    this.checked = checked;
  }

  addAppPlugin(plugin: AppPlugin): void {
    this.activeAppPlugins.add(plugin);
  }

  removeAppPlugin(plugin: AppPlugin): void {
    this.activeAppPlugins.delete(plugin);
  }

  /** Told the numbers of the room's messages: the one applied and the latest. No screen shows them, so none is kept. */
  updateCurSeqId(_id: number | null): void {}

  updateLastSeqId(_id: number | null): void {}

  showAutoplayNotification(): void {
    console.log('showAutoplayNotification');
    this.isSoundHeldBack = true;
  }

  hideAutoplayNotification(): void {
    this.isSoundHeldBack = false;
  }

  reset(): void {
    this.loading = false;
    this.chatCollapse = false;
    this.checked = false;
    this.isSoundHeldBack = false;
    if (this.dialogQueue.length) this.dialogQueue = [];
    if (this.toastQueue.length) this.toastQueue = [];
  }
}
