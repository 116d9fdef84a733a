import { type RefusalKey, refusalKeys } from '../../services/error-texts';
import type { ToastEvents, ToastType } from '../../stores';
import type { TextKey } from '../../ui-kit';
import { DurationFormat, formatDuration } from '../format-duration';

type Values = Record<string, string | undefined>;

interface ToastRow<Props = never> {
  type: ToastType;
  /** For the placeholders of the text. */
  values?: (props: Props) => Values;
  /** Of the text, where that isn't the event's own name. */
  key?: (props: Props) => TextKey;
}

const FAILURE: ToastRow<unknown> = { type: 'error' };
const NEWS: ToastRow<unknown> = { type: 'success' };
/** Something else tells it, or the user sees it. */
const SILENT = null;

const withDuration = ({ reason }: { reason: number }): Values => ({
  reason: formatDuration(reason, DurationFormat.Message),
});

const withName = ({ reason }: { reason: string }): Values => ({ reason });

/** What each other event of the stores shows: the text whose key is its name. */
const ROWS: { [K in Exclude<keyof ToastEvents, RefusalKey>]: ToastRow<ToastEvents[K]> | typeof SILENT } = {
  'error.unknown': { type: 'error', values: ({ reason: { errCode, message } }) => ({ errCode, message }) },

  'toast.failed_to_send_chat': {
    type: 'error',
    key: (history) => (history ? 'toast.failed_to_load_chat' : 'toast.failed_to_send_chat'),
  },
  'toast.failed_to_send_reward': FAILURE,
  'toast.time_interval_between_start': { type: 'success', values: withDuration },
  'toast.time_interval_between_end': { type: 'success', values: withDuration },
  'toast.time_interval_between_close': { type: 'success', values: withDuration },
  'toast.class_is_end': { type: 'error', values: withDuration },
  // A dialog says the same.
  'toast.classroom_remote_join': SILENT,
  'toast.kick_by_teacher': SILENT,
  'toast.chat_enable': NEWS,
  'toast.chat_disable': NEWS,
  'toast.failed_to_join_board': FAILURE,
  'toast.media_method_call_failed': FAILURE,
  'toast.device_permission_missing': FAILURE,
  'toast.add_screen_share': NEWS,
  'toast.remove_screen_share': NEWS,
  'roster.open_student_co_video': NEWS,
  'roster.close_student_co_video': NEWS,
  'co_video.remote_open_camera': NEWS,
  'co_video.remote_close_camera': NEWS,
  'co_video.remote_open_microphone': NEWS,
  'co_video.remote_close_microphone': NEWS,
  'co_video.received_student_hands_up': NEWS,
  'co_video.received_student_cancel': NEWS,
  'co_video.received_teacher_refused': NEWS,
  'co_video.received_teacher_accepted': NEWS,
  'co_video.received_message_timeout': FAILURE,
  'co_video.remote_grant_board': NEWS,
  'co_video.remote_revoke_board': NEWS,
  'co_video.hands_up_requsted': NEWS,
  'co_video.hands_up_cancelled': NEWS,
  'private_media_chat.chat_started': NEWS,
  'private_media_chat.chat_ended': NEWS,

  'toast.course_started_successfully': NEWS,
  'toast.setting_start_failed': FAILURE,
  'toast.the_course_ends_successfully': NEWS,
  'toast.setting_ended_failed': FAILURE,
  'toast.start_recording_successfully': NEWS,
  'toast.start_recording_failed': FAILURE,
  'toast.successfully_ended_recording': NEWS,
  'toast.failed_to_end_recording': FAILURE,
  'toast.failed_to_initiate_screen_sharing_to_remote': FAILURE,
  'toast.failed_to_initiate_screen_sharing': FAILURE,
  'toast.failed_to_enable_screen_sharing_permission_denied': FAILURE,
  'toast.failed_to_enable_screen_sharing': FAILURE,
  'toast.failed_to_end_screen_sharing': FAILURE,
  'toast.create_screen_share_failed': FAILURE,
  'toast.audio_equipment_has_changed': NEWS,
  'toast.video_equipment_has_changed': NEWS,
  'toast.switch_camera_failed': FAILURE,

  'toast.granted_board_success': NEWS,
  'toast.revoke_board_success': NEWS,
  'toast.failed_to_authorize_whiteboard': FAILURE,
  'toast.failed_to_deauthorize_whiteboard': FAILURE,
  'toast.teacher_accept_whiteboard': NEWS,
  'toast.teacher_cancel_whiteboard': NEWS,
  'toast.camera_missing': FAILURE,
  'toast.camera_busy': FAILURE,
  'toast.microphone_missing': FAILURE,
  'toast.microphone_busy': FAILURE,
  'toast.student_camera_missing': { type: 'error', values: withName },
  'toast.student_microphone_missing': { type: 'error', values: withName },
  'co_video.student_left_stage': { type: 'success', values: withName },
};

export const toastEventTable = new Map<string, ToastRow | typeof SILENT>([
  ...refusalKeys.map((key) => [key, FAILURE] as const),
  ...Object.entries(ROWS),
]);
