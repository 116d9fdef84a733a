/*
 * Defines the component that draws a member's cursor through an adapter, and keeps one definition
 * for each engine. Member, adapter and presence travel in the payload, so cursors of different
 * members and adapters can share a definition.
 */
import { ApplianceNames } from '../../../sync/model/appliances/appliance-names';
import type { MemberDisplayer } from '../../../sync/model/index';
import {
  CNode,
  createComponentDefinition,
  isHTMLRenderEngine,
  type ComponentDefinitionImplement,
  type HtmlRendererProps,
  type AbstractRenderEngine,
} from '../../engine/index';
import { observed } from '../registry/register';
import type { CursorAdapter } from './cursor-adapter';
import type { Presence } from './presence';

/** What a cursor's component shows. */
export interface CursorPayload {
  adapter: CursorAdapter;
  member: MemberDisplayer;
  presence: Presence;
}

function Cursor({ payload, cnode }: HtmlRendererProps) {
  const { adapter, member, presence } = payload as CursorPayload;
  // A typing member keeps the mark even with the pointer outside the scene.
  if (!member.isCursorInScene && !presence.isTyping) return null;
  // Whoever explains a word holds the laser on it.
  const isFelt = presence.isFelt || member.currentApplianceName === ApplianceNames.laserPointer;
  return (
    <CNode context={cnode} className={isFelt ? 'member-cursor' : 'member-cursor at-rest'}>
      {adapter.render(member, presence.room)}
    </CNode>
  );
}

/**
 * Weak keys: an entry here doesn't keep a discarded engine alive.
 */
const definitions = new WeakMap<AbstractRenderEngine, ComponentDefinitionImplement>();

/** One for each engine. */
export function definitionOn(engine: AbstractRenderEngine): ComponentDefinitionImplement {
  const known = definitions.get(engine);
  if (known) return known;
  const definition = createComponentDefinition({ name: 'Cursor' });
  // Another kind of engine gets a definition with no renderer bound here, and it is cached just
  // the same.
  if (isHTMLRenderEngine(engine)) engine.bind(definition)(observed(Cursor));
  definitions.set(engine, definition);
  return definition;
}
