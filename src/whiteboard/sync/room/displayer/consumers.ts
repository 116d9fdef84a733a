import { createContext, createElement, type Context, type ReactNode } from 'react';
import type { Displayer, Player, Room, WrappedComponent } from '../../../contract';

const DisplayerContext = createContext<Displayer | null>(null);
const RoomContext = createContext<Room | null>(null);
const PlayerContext = createContext<Player | null>(null);

/** They give a component that the application draws around the board its displayer, and its room or player. */
export const { Consumer: DisplayerConsumer } = DisplayerContext;
export const { Consumer: RoomConsumer } = RoomContext;
export const { Consumer: PlayerConsumer } = PlayerContext;

/** Provides one value to all that is drawn inside. */
function provide<T>({ Provider }: Context<T>, value: T): WrappedComponent {
  return ({ children }: { children?: ReactNode }) => createElement(Provider, { value }, children);
}

export const provideDisplayer = (displayer: Displayer): WrappedComponent =>
  provide(DisplayerContext, displayer);
export const provideRoom = (room: Room): WrappedComponent => provide(RoomContext, room);
export const providePlayer = (player: Player): WrappedComponent => provide(PlayerContext, player);
