import { useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { redact } from '../../../base/redact';
import { homeApi } from '../../../services/home-api';
import { CourseWareStorage } from '../../../services/storage';
import type { CoursewareRecord, Language } from '../../../stores/contract';
import { PagePath } from '../../pages';
import { useHomeStore } from './context';
import { type HomeForm, launchOption, userUuidOf } from './launch-option';

const LANGUAGE_KEY = 'language';

/** Whoever chose nothing else is the teacher of a small class. */
const USUAL_CHOICES = { role: 'teacher', scenario: 'mid-class' } as const;

const emptyForm = (): Omit<HomeForm, 'region'> => ({
  roomName: '',
  userName: '',
  language: (sessionStorage.getItem(LANGUAGE_KEY) as Language | null) ?? 'en',
  duration: 30,
  startTime: Date.now(),
});

/** What the home page holds, and the way from there into a class. */
export function useHomeForm() {
  const store = useHomeStore();
  const navigate = useNavigate();
  const [values, setValues] = useState(emptyForm);
  const [courseware] = useState(() => new CourseWareStorage().getCourseWareSaveList() as CoursewareRecord[]);
  const isEntering = useRef(false);
  const form: HomeForm = { ...values, region: store.region };
  const change = (changed: Partial<HomeForm>) => setValues((current) => ({ ...current, ...changed }));

  const changeLanguage = (language: Language) => {
    sessionStorage.setItem(LANGUAGE_KEY, language);
    change({ language });
  };
  const logIn = async () => {
    const complete = { ...USUAL_CHOICES, ...form };
    setValues(complete);
    homeApi.setRegion(complete.region);
    const login = await homeApi.login(userUuidOf(complete));
    store.setLaunchConfig(launchOption(complete, login, courseware));
    await navigate(PagePath.launch);
  };
  /** A double click, or a key that also submits the form, enters once. */
  const enter = async () => {
    if (isEntering.current) return;
    isEntering.current = true;
    await logIn().catch((error: unknown) => console.error('the login failed', redact(error)));
    isEntering.current = false;
  };
  return { form, change, changeLanguage, changeRegion: store.setRegion, enter };
}
