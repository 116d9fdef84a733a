/** The rooms of the two REST interfaces. All region codes lead to the same rooms. */
export const EDU_ROOM = '/:region/edu/apps/:app/v2/rooms/:room';
export const SCENE_ROOM = '/:region/scene/apps/:app/v1/rooms/:room';
