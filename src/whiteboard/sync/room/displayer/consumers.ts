import { createContext, createElement, type Context, type ReactNode } from 'react';
import type { WrappedComponent } from '../../../display/index';
import type { PlayerImplement } from '../player/player';
import type { RoomImplement } from '../room';
import type { DisplayerImplement } from './displayer';

const DisplayerContext = createContext<DisplayerImplement | null>(null);
const RoomContext = createContext<RoomImplement | null>(null);
const PlayerContext = createContext<PlayerImplement | null>(null);

/** They give a component that the application draws around the board its displayer, and its room or player. */
export const { Consumer: DisplayerConsumer } = DisplayerContext;
export const { Consumer: RoomConsumer } = RoomContext;
export const { Consumer: PlayerConsumer } = PlayerContext;

/** Provides one value to all that is drawn inside. */
function provide<T>({ Provider }: Context<T>, value: T): WrappedComponent {
  return ({ children }: { children?: ReactNode }) => createElement(Provider, { value }, children);
}

export const provideDisplayer = (displayer: DisplayerImplement): WrappedComponent =>
  provide(DisplayerContext, displayer);
export const provideRoom = (room: RoomImplement): WrappedComponent => provide(RoomContext, room);
export const providePlayer = (player: PlayerImplement): WrappedComponent => provide(PlayerContext, player);
