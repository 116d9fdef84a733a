import { useRef, useState } from 'react';
import { useLocation, useNavigate } from 'react-router';
import { homeApi } from '../../../services/home-api';
import { CourseWareStorage, storageOf } from '../../../services/storage';
import type { Language } from '../../../stores';
import type { CoursewareRecord } from '../../../wire/resources';
import { pathByPage } from '../../pages';
import { useHomeStore } from './context';
import { tellEntryFailure } from './entry-failure';
import { type HomeForm, launchOption, userUuidOf } from './launch-option';

const LANGUAGE_KEY = 'language';
const storage = storageOf('sessionStorage');

const emptyForm = (): Omit<HomeForm, 'region'> => ({
  roomName: '',
  userName: '',
  language: (storage.getItem(LANGUAGE_KEY) as Language | null) ?? 'en',
  duration: 30,
});

/** What the home page holds, and the way from there into a class. */
export function useHomeForm() {
  const store = useHomeStore();
  const navigate = useNavigate();
  // The launch page hands the form back when it could not open the class.
  const returned = useLocation().state as HomeForm | null;
  const [values, setValues] = useState(() => returned ?? emptyForm());
  const [courseware] = useState(() => new CourseWareStorage().getCourseWareSaveList() as CoursewareRecord[]);
  const isEntering = useRef(false);
  const form: HomeForm = { ...values, region: store.region };
  const change = (changed: Partial<HomeForm>) => setValues((current) => ({ ...current, ...changed }));

  const changeLanguage = (language: Language) => {
    storage.setItem(LANGUAGE_KEY, language);
    change({ language });
  };
  const logIn = async () => {
    const { role, scenario } = form;
    if (!role || !scenario) return;
    homeApi.setRegion(form.region);
    const login = await homeApi.login(userUuidOf(form));
    store.setLaunchConfig(launchOption({ ...form, role, scenario }, login, courseware));
    await navigate(pathByPage.launch, { state: form });
  };
  /** A double click enters once. */
  const enter = async () => {
    if (isEntering.current) return;
    isEntering.current = true;
    await logIn().catch(tellEntryFailure);
    isEntering.current = false;
  };
  return { form, change, changeLanguage, changeRegion: store.setRegion, enter };
}
