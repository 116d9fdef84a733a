import { useEffect, useEffectEvent, useRef } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { pathByPage } from '../../pages';
import { useHomeStore } from '../home/context';
import type { StoredLaunch } from '../home/home-store';
import { tellEntryFailure } from '../home/entry-failure';
import { openClass } from './open-class';

/** Launches as a host page does, through the global object. */
export function LaunchPage() {
  const store = useHomeStore();
  const navigate = useNavigate();
  const form: unknown = useLocation().state;
  const box = useRef<HTMLDivElement>(null);
  const goHome = () => void navigate(pathByPage.test_home);
  const open = useEffectEvent(() => {
    if (!Object.keys(store.launchOption).length) return goHome();
    return openClass(box.current!, store.launchOption as StoredLaunch, {
      onEnd() {
        store.clear();
        goHome();
      },
      onFailure(error) {
        tellEntryFailure(error);
        void navigate(pathByPage.test_home, { replace: true, state: form });
      },
    });
  });
  useEffect(() => open(), []);
  return <div id="app" ref={box} style={{ width: '100%', height: '100%' }} />;
}
