import type { ReactNode } from 'react';
import type { LaunchOption } from '../../../public/edu_sdk';

/** The component of docs/embedding.md; the test puts it in this place when it builds the page. */
export function Classroom(props: { option: LaunchOption }): ReactNode;
