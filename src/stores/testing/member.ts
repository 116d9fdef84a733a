/*
 * Puts one user of a class into a test: the real stores on made-up launch parameters, with
 * scripted devices unless the test brings its own media service. The token comes from the home
 * service or is a fixed one; the store is built from the parameters, and its toasts and dialogs
 * are noted from then on. Users in one process share the API client, so a request should go
 * through `act`, which puts this user's credentials there first.
 */
import { eduSDKApi } from '../../services/edu-sdk-api';
import { homeApi, type HomeLogin } from '../../services/home-api';
import type { MediaService, MediaServiceConfig } from '../../session-core/media/media-service';
import { hosts } from '../../wire/settings';
import { Role, RoomType } from '../../wire/rest';
import { AppStore } from '../root/app-store';
import type { AppStoreParams } from '../root/params';
import type { DialogEvent, ToastEvent } from '../ui/events';
import { ScriptedMedia } from './media';

interface Place extends Partial<Pick<AppStoreParams, 'startTime' | 'duration'>> {
  room?: string;
  role?: Role;
  roomType?: RoomType;
  config?: Partial<AppStoreParams['config']>;
  /** In a page: real devices. */
  createMediaService?: (config: MediaServiceConfig) => MediaService;
}

/** Somebody in a class with the real stores, without screens. */
export class Member {
  readonly media = new ScriptedMedia();
  readonly store: AppStore;
  /** Names of what the user was told. */
  readonly told: (ToastEvent['eventName'] | DialogEvent['eventName'])[] = [];

  /**
   * `named` and `offline` pass on a `createMediaService` that may be undefined, and then the
   * default applies. With another service the store never gets `media`, so its `calls` stay empty.
   */
  constructor(
    params: AppStoreParams,
    createMediaService: Place['createMediaService'] = () => this.media.service,
  ) {
    const { orvanaAppId: appId, sdkDomain } = params.config;
    eduSDKApi.updateConfig({ appId, sdkDomain });
    this.store = new AppStore(params, undefined, undefined, createMediaService);
    const { toast$, dialog$ } = this.store.uiStore;
    const note = ({ eventName }: ToastEvent | DialogEvent): void => {
      // Events without a name leave no trace; the others are kept in the order they come, repeats
      // included.
      if (eventName) this.told.push(eventName);
    };
    toast$.subscribe(note);
    dialog$.subscribe(note);
  }

  /** Gets a token, as a host page does for its users. */
  static async named(name: string, place: Place = {}): Promise<Member> {
    // The role is part of the id, so one name can be both a teacher and a student. The default
    // must match the one in `paramsOf`, or id and role would disagree.
    const userUuid = `${name}${place.role ?? Role.student}`;
    homeApi.setRegion('CN');
    const login = await homeApi.login(userUuid);
    return new Member(paramsOf(name, userUuid, login, place), place.createMediaService);
  }

  /** Somebody whose class never gets beyond this process. */
  static offline(name: string, place: Place = {}): Member {
    const userUuid = `${name}${place.role ?? Role.student}`;
    return new Member(
      paramsOf(name, userUuid, { rtmToken: 'token', appId: 'app' }, place),
      place.createMediaService,
    );
  }

  static async inClass(name: string, place?: Place): Promise<Member> {
    const member = await Member.named(name, place);
    await member.join();
    return member;
  }

  get uuid(): string {
    return this.store.userUuid;
  }

  get room() {
    return this.store.roomStore;
  }

  get scene() {
    return this.store.sceneStore;
  }

  get small() {
    return this.store.roomStore.smallClassStore;
  }

  get raisedHands(): string[] {
    return this.small.applyCoVideoUserList.map(({ userName }) => userName);
  }

  /** A page has one user and so one set of credentials; here they change hands with every request. */
  act<T>(request: () => T): T {
    // Set right before the call, with nothing awaited between. What `request` does after its own
    // first await may already find another member's credentials.
    const { rtmUid, rtmToken } = this.store.roomInfo;
    eduSDKApi.updateRtmInfo({ rtmUid, rtmToken });
    return request();
  }

  join(): Promise<void> {
    return this.act(() => this.room.join());
  }
}

function paramsOf(name: string, userUuid: string, login: HomeLogin, place: Place): AppStoreParams {
  // `config` is spread last below and wins: `offline` with `config: { rtmToken: 'x' }` gives 'x',
  // not 'token'.
  const { room = 'math4', role = Role.student, roomType = RoomType.smallClass, ...launch } = place;
  return {
    config: {
      rtcArea: 'GLOBAL',
      rtmArea: 'GLOB',
      orvanaAppId: login.appId,
      orvanaPennetAppId: 'local/classroom',
      enableLog: false,
      sdkDomain: hosts.developmentRestDomain,
      courseWareList: [],
      rtmUid: userUuid,
      rtmToken: login.rtmToken,
      ...launch.config,
    },
    language: 'en',
    startTime: launch.startTime,
    duration: launch.duration ?? 1800,
    roomInfoParams: {
      roomUuid: room,
      roomName: 'math',
      roomType,
      userUuid,
      userName: name,
      userRole: role,
    },
    resetRoomInfo: false,
    mainPath: '/classroom/mid',
    roomPath: '/classroom/mid',
    pretest: false,
  };
}
