import { createContext, createElement, type Context, type ReactNode } from 'react';
import type { Displayer, Room, WrappedComponent } from '../../../contract';

const DisplayerContext = createContext<Displayer | null>(null);
const RoomContext = createContext<Room | null>(null);

/** They give a component that the application draws around the board its displayer, and its room. */
export const { Consumer: DisplayerConsumer } = DisplayerContext;
export const { Consumer: RoomConsumer } = RoomContext;

/** Provides one value to all that is drawn inside. */
function provide<T>({ Provider }: Context<T>, value: T): WrappedComponent {
  return ({ children }: { children?: ReactNode }) => createElement(Provider, { value }, children);
}

export const provideDisplayer = (displayer: Displayer): WrappedComponent =>
  provide(DisplayerContext, displayer);
export const provideRoom = (room: Room): WrappedComponent => provide(RoomContext, room);
