/*
 * Renders a page with two routes: a link to the first lesson, and a lesson with its classroom and
 * the links onward. The token is fetched and the SDK configured by top-level awaits before the
 * first render, so no lesson can mount without them. The number in the address alone decides which
 * room is launched.
 */
import { StrictMode, useMemo } from 'react';
import { createRoot } from 'react-dom/client';
import { BrowserRouter, Link, Route, Routes, useParams } from 'react-router';
import type { LaunchOption } from '../../../public/edu_sdk';
import { Classroom } from './guide';

/** A school's own page: each lesson has an address, and one leads to the next. */

const { host, port } = LOCAL_SERVICES!;
const reply = await fetch(`http://${host}:${port}/edu/v2/users/amy/token`);
const { appId, rtmToken } = ((await reply.json()) as { data: { appId: string; rtmToken: string } }).data;
OrvanaEduSDK.config({ appId });

const optionOf = (lesson: string): LaunchOption => ({
  rtmToken,
  userUuid: 'amy',
  userName: 'Amy',
  roleType: 1,
  roomUuid: `lesson${lesson}`,
  roomName: `Lesson ${lesson}`,
  roomType: 4,
  language: 'en',
  pretest: false,
  courseWareList: [],
  listener: () => {},
});

function Lesson() {
  const { lesson = '' } = useParams();
  // Re-renders of one lesson pass the same object on; only another number makes a new one, as 3
  // gives `lesson3`.
  const option = useMemo(() => optionOf(lesson), [lesson]);
  return (
    <>
      <Link to={`/lessons/${Number(lesson) + 1}`}>Next lesson</Link> <Link to="/">Home</Link>
      <Classroom option={option} />
    </>
  );
}

createRoot(document.querySelector('#school')!).render(
  <StrictMode>
    <BrowserRouter>
      <Routes>
        <Route path="/" element={<Link to="/lessons/1">First lesson</Link>} />
        <Route path="/lessons/:lesson" element={<Lesson />} />
      </Routes>
    </BrowserRouter>
  </StrictMode>,
);
