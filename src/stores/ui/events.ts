import type { RefusalKey } from '../../services/error-texts';
import type { GenericError } from '../../session-core';
import type { ShareWindowItem } from '../scene/native-sharing';

/** Values for a text's placeholders. */
interface Reason<T = string> {
  reason: T;
}
interface Failure {
  errCode?: string;
  message: string;
}
/** Keys of roles, or "unknown". */
type RoleKey = 'role.teacher' | 'role.assistant' | 'unknown';

/** Every toast that can be fired, with its props. The table of the screens has a row for each. */
export interface ToastEvents extends Record<RefusalKey, Reason> {
  'error.unknown': Reason<Failure> & Failure;

  /** Without a reason a message wasn't sent, with one the history wasn't loaded. */
  'toast.failed_to_send_chat': Reason<GenericError> | undefined;
  'toast.failed_to_send_reward': undefined;
  /** `reason` of these four is a time in ms. */
  'toast.time_interval_between_start': Reason<number>;
  'toast.time_interval_between_end': Reason<number>;
  'toast.time_interval_between_close': Reason<number>;
  'toast.class_is_end': Reason<number>;
  'toast.classroom_remote_join': undefined;
  'toast.kick_by_teacher': undefined;
  /** Chat was muted. */
  'toast.chat_enable': undefined;
  'toast.chat_disable': undefined;
  'toast.failed_to_join_board': undefined;
  'toast.media_method_call_failed': Reason;
  'toast.device_permission_missing': undefined;
  'toast.camera_missing': undefined;
  'toast.camera_busy': undefined;
  'toast.microphone_missing': undefined;
  'toast.microphone_busy': undefined;
  /** `reason` of these three is somebody's name. */
  'toast.student_camera_missing': Reason;
  'toast.student_microphone_missing': Reason;
  'co_video.student_left_stage': Reason;
  'toast.add_screen_share': undefined;
  'toast.remove_screen_share': undefined;
  'roster.open_student_co_video': { teacher: RoleKey };
  'roster.close_student_co_video': { teacher: RoleKey };
  'co_video.remote_open_camera': Reason<RoleKey>;
  'co_video.remote_close_camera': Reason<RoleKey>;
  'co_video.remote_open_microphone': Reason<RoleKey>;
  'co_video.remote_close_microphone': Reason<RoleKey>;
  'co_video.received_student_hands_up': undefined;
  'co_video.received_student_cancel': undefined;
  'co_video.received_teacher_refused': undefined;
  // No store fires these six: they are there for screens.
  'co_video.received_teacher_accepted': undefined;
  'co_video.received_message_timeout': undefined;
  'co_video.remote_grant_board': undefined;
  'co_video.remote_revoke_board': undefined;
  'co_video.hands_up_requsted': undefined;
  'co_video.hands_up_cancelled': undefined;
  'private_media_chat.chat_started': undefined;
  'private_media_chat.chat_ended': undefined;

  'toast.course_started_successfully': undefined;
  'toast.setting_start_failed': undefined;
  'toast.the_course_ends_successfully': undefined;
  'toast.setting_ended_failed': undefined;
  'toast.start_recording_successfully': undefined;
  'toast.start_recording_failed': Reason;
  'toast.successfully_ended_recording': undefined;
  'toast.failed_to_end_recording': Reason;
  'toast.failed_to_initiate_screen_sharing_to_remote': Reason;
  'toast.failed_to_initiate_screen_sharing': Reason;
  'toast.failed_to_enable_screen_sharing_permission_denied': undefined;
  'toast.failed_to_enable_screen_sharing': Reason;
  'toast.failed_to_end_screen_sharing': Reason;
  'toast.create_screen_share_failed': undefined;
  'toast.audio_equipment_has_changed': undefined;
  'toast.video_equipment_has_changed': undefined;
  'toast.switch_camera_failed': Reason<GenericError>;

  'toast.granted_board_success': undefined;
  'toast.revoke_board_success': undefined;
  'toast.failed_to_authorize_whiteboard': Reason;
  'toast.failed_to_deauthorize_whiteboard': Reason;
  'toast.teacher_accept_whiteboard': undefined;
  'toast.teacher_cancel_whiteboard': undefined;
}

/** Every dialog that a store opens, with its props. */
export interface DialogEvents {
  'generic-error-dialog': { error: GenericError };
  /** With a state when the class closed, without when the local user ended it. */
  'room-end-notice': { state: number } | undefined;
  'kick-end': undefined;
  'kicked-end': undefined;
  /** The class is being left for good; the screens go next. */
  leaving: undefined;
  'kick-dialog': { userUuid: string; roomUuid: string };
  'screen-share': { customScreenShareWindowVisible: true; customScreenShareItems: ShareWindowItem[] };
}

/** The argument after the name: left out where an event has no props. */
export type PropsOf<P> = undefined extends P ? [props?: P] : [props: P];

type EventOf<E> = { [K in keyof E]: { eventName: K; props?: E[K] } }[keyof E];

/** The subjects begin with an empty record. */
interface NoEvent {
  eventName?: undefined;
  props?: undefined;
}
export type ToastEvent = EventOf<ToastEvents> | NoEvent;
export type DialogEvent = EventOf<DialogEvents> | NoEvent;
