import type { ReceivedKind } from '../control';
import type { Host } from '../host';
import { Bare, type Router } from '../http';

/** Reports are taken and, for tests, kept. Nobody reads their signatures. */
export const reportRoutes = (host: Host) => (router: Router) => {
  const take = (path: string, kind: ReceivedKind, reply: Bare) =>
    router.on(
      'POST',
      path,
      ({ raw }) => {
        if (host.control.enabled) host.control.note(kind, readable(raw));
        return reply;
      },
      'bytes',
    );
  // These two callers expect the code as text.
  const accepted = new Bare({ code: '0', data: {} });

  take('/cn/v1.0/projects/:app/app-dev-report/v1/report', 'reports', accepted);
  take('/v2/report', 'telemetry', accepted);
  take('/events/messages', 'events', new Bare({}));
  take('/events/proto-raws', 'events', new Bare({}));
  take('/rtm/events', 'events', new Bare({}));
  // Exactly this text: after anything else the same lines are posted for ever.
  take('/upload/v1', 'logs', new Bare('OK', 'text/plain'));
};

function readable(raw: Buffer): unknown {
  try {
    return JSON.parse(raw.toString()) as unknown;
  } catch {
    return { bytes: raw.length };
  }
}
