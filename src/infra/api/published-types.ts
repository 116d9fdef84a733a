import type * as Published from '../../../public/edu_sdk';
import type { AppPluginContext, AppPluginHandlers } from '../../stores';
import type { EduSDKConfig } from './edu-sdk';
import type { LaunchOption } from './launch-option';

/**
 * `public/edu_sdk.d.ts` repeats our records, since a host page needs them in one file. Assigning one to the
 * other would let an optional field come or go unnoticed, so the compiler compares them field by field here.
 */

/** Numbers count as one kind: host pages are told only the values of an enum that they may use. */
type KindOf<T> = T extends string
  ? string extends T
    ? 'string'
    : `"${T}"`
  : T extends number
    ? 'number'
    : T extends boolean
      ? 'boolean'
      : T extends (...args: infer A) => unknown
        ? `function of ${A['length']}`
        : T extends null
          ? 'null'
          : 'record';

type Named<T> = { [K in keyof T as string extends K ? never : K]: T[K] };
type Mark<T, K extends keyof T> = object extends Pick<T, K> ? '?' : '';

/** Every field as a text, such as "option.mediaOptions?.encryptionConfig?.key: string". */
type Fields<T, Path extends string> = T extends readonly (infer Item)[]
  ? Fields<Item, `${Path}[]`>
  : `${Path}: ${KindOf<T>}` | (KindOf<T> extends 'record' ? FieldsInside<Named<T>, Path> : never);

type FieldsInside<T, Path extends string> = {
  [K in keyof T & string]: Fields<Exclude<T[K], undefined>, `${Path}.${K}${Mark<T, K>}`>;
}[keyof T & string];

/** Courseware and extension apps come with the option. */
type FieldsOfAll<Config, Option, Context, Handlers> =
  | Fields<Config, 'config'>
  | Fields<Option, 'option'>
  | Fields<Context, 'context'>
  | Fields<Handlers, 'handlers'>;

type Real = FieldsOfAll<EduSDKConfig, LaunchOption, AppPluginContext, AppPluginHandlers>;
type Told = FieldsOfAll<
  Published.EduSDKConfig,
  Published.LaunchOption,
  Published.AppPluginContext,
  Published.AppPluginHandlers
>;

/** The compiler's complaint names the field. */
type None<_Field extends never> = true;

true satisfies None<Exclude<Real, Told>>;
true satisfies None<Exclude<Told, Real>>;
