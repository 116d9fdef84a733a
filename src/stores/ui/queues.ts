import type { ComponentType } from 'react';

export type ToastType = 'success' | 'warning' | 'error';

export interface ToastEntry {
  id: string;
  desc: string;
  type: ToastType;
}

/** What every dialog gets besides its own props; it closes itself by this id. */
export interface DialogIdentity {
  id: string;
}

export interface DialogEntry {
  id: string;
  /** Draw it with `props` and the entry's `id`. */
  component: ComponentType<DialogIdentity>;
  props?: object;
}

type DialogProps<P> = Omit<P, 'id'> & Partial<DialogIdentity>;

/** `props.id` names the dialog; without it the store makes an id. */
export type AddDialog = <P extends DialogIdentity>(
  component: ComponentType<P>,
  ...props: object extends Omit<P, 'id'> ? [props?: DialogProps<P>] : [props: DialogProps<P>]
) => string;
