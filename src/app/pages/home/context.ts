import { createContext, use } from 'react';
import type { HomeStore } from './home-store';

export const HomeStoreContext = createContext<HomeStore | undefined>(undefined);

export function useHomeStore(): HomeStore {
  const store = use(HomeStoreContext);
  if (!store) throw new Error('the test pages need a HomeStore around them');
  return store;
}
