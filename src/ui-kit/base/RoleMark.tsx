import { transI18n } from '../i18n/translator';

export type MarkedRole = 'teacher' | 'assistant';

/** Beside the name of whoever leads the class. It has a ground of its own, which nobody can write into a name. */
export const RoleMark = ({ role }: { role: MarkedRole }) => (
  <span className="role-mark">{transI18n(`role.${role}`)}</span>
);
