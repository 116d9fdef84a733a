import type { Size } from '../../../primitives';
import { findClassId, withFields } from '../../engine/index';
import { write } from '../../engine/synced';
import type { AbstractApplianceManager } from '../abstract-appliance-manager';
import { declare } from '../schema/declare';
import { ApplianceComponent, type ComponentSnapshot } from './appliance-component';

interface EditableFields {
  /** Can be selected, but not moved, resized or erased. */
  locked: boolean;
  selectable: boolean;
}

/** Belongs to the moment or to a member, not to the component: no copy keeps it. */
const PASSING = new Set([
  'context',
  'selectedBy',
  'highlightAuthorIds',
  '_editedBy',
  'stateBeforeEdited',
  'sparsePoints',
  'manager',
]);

/** A component that members can select, change and bring back. */
export class Editable extends withFields<EditableFields>()(ApplianceComponent) {
  declare context: AbstractApplianceManager;
  /** Member that has it selected. */
  declare selectedBy: number | undefined;
  declare protected _protoKey: string | undefined;
  declare protected highlightAuthorIds: readonly number[] | undefined;

  constructor(context: AbstractApplianceManager) {
    super();
    this.context = context;
  }

  /** Names the component in undo steps; one that an undo makes again keeps it. */
  get protoKey(): string {
    return this._protoKey ?? this.identifier;
  }
  set protoKey(key: string) {
    this._protoKey = key;
  }

  isHighlightBy(memberId: number): boolean {
    return this.highlightAuthorIds?.includes(memberId) ?? false;
  }

  setHighlightBy(memberId: number, isHighlight: boolean): void {
    if (this.isHighlightBy(memberId) !== isHighlight)
      this.highlightAuthorIds = this.authorsPropertySetValue(
        this.highlightAuthorIds ?? [],
        memberId,
        isHighlight,
      );
  }

  cleanHighlights(): void {
    if (this.highlightAuthorIds?.length) this.highlightAuthorIds = [];
  }

  snapshot(): ComponentSnapshot {
    const { slots } = this.$class;
    const values = slots.map((name, slot) => [name, this.$values[slot]] as const);
    const kept = values.filter(([name, value]) => value !== undefined && !PASSING.has(name));
    return { classId: findClassId(this), ...Object.fromEntries(kept), _protoKey: this.protoKey };
  }

  /** Takes over what a snapshot tells. A copy gets a key of its own. */
  recover(snapshot: ComponentSnapshot, isCopy: boolean): void {
    this.$class.slots.forEach((name, slot) => {
      if (Object.hasOwn(snapshot, name) && !PASSING.has(name)) write(this, slot, snapshot[name]);
    });
    if (isCopy) this._protoKey = undefined;
  }

  /** The width stands; the height follows the proportions of `natural`. */
  protected keepUniformScale(natural: Size): void {
    if (natural.width > 0) this.height = (this.width * natural.height) / natural.width;
  }

  private authorsPropertySetValue(
    authors: readonly number[],
    memberId: number,
    value: boolean,
  ): readonly number[] {
    const others = authors.filter((id) => id !== memberId);
    return value ? others.concat([memberId]) : others;
  }
}

declare({ classId: 36, clazz: Editable, superClass: ApplianceComponent });
