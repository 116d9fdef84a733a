/*
 * Checks the rules behind the zoom buttons and the toolbar on plain values, without a board. The
 * zoom tests use fake timers because a chosen step is remembered for a while, and the toolbar
 * tests compare the tools left over for a room type and a role.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { EduRoleTypeEnum, EduRoomType } from '../../session-core';
import { toolsFor } from './tool-filter';
import { ZoomRuleController } from './zoom-rule';

describe('the zoom buttons', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  // 0.9 is as far from 0.8 (step 9) as from 1 (step 10) and goes to the lower one, while 0.95 is
  // nearer to 1. NaN ends at the last step, just as 50 does.
  it.each([
    ['nothing shown yet', 0, 0],
    ['below the first step', 0.01, 0],
    ['the middle between two steps', 0.9, 9],
    ['right above that middle', 0.95, 10],
    ['above the last step', 50, 20],
    ['no number', NaN, 20],
  ])('begin at the step nearest to %s', (_what, scale, index) =>
    expect(ZoomRuleController.readRuleIndexByScale(scale)).toBe(index),
  );

  it('go on from the last step while the camera is on its way there', () => {
    const rule = new ZoomRuleController();
    expect(rule.moveRuleIndex(1, 1)).toBe(1.26);
    // No time has passed, so this counts on from 1.26 and gives about 1.59, although the camera
    // has only got to 1.03.
    expect(rule.moveRuleIndex(1, 1.03)).toBe(1.26 ** 2);
    vi.advanceTimersByTime(200);
    // After the 200 ms the remembered step is gone, and one step out is counted from the given
    // scale of 1.
    expect(rule.moveRuleIndex(-1, 1)).toBe(0.8);
    // A move past the end stops at the last step.
    expect(rule.moveRuleIndex(100, 1)).toBe(10);
  });
});

/**
 * The expected strings below keep this order.
 */
const ALL = ['selection', 'blank-page', 'cloud', 'tools', 'register', 'student_list'];
const { teacher, student, assistant, invisible } = EduRoleTypeEnum;
const { SceneType1v1, SceneTypeBigClass, SceneTypeMiddleClass } = EduRoomType;

describe('the toolbar', () => {
  it.each([
    ['a teacher', SceneTypeMiddleClass, teacher, true, 'selection blank-page cloud tools register'],
    ['an assistant', SceneTypeMiddleClass, assistant, true, 'selection blank-page cloud register'],
    ['an assistant', SceneTypeBigClass, assistant, true, 'selection cloud student_list'],
    ['an observer', SceneTypeBigClass, invisible, false, 'selection student_list'],
    ['a student who may write', SceneTypeMiddleClass, student, true, 'selection register'],
    ['a student who may write', SceneType1v1, student, true, 'selection blank-page'],
    ['a student who may not', SceneTypeMiddleClass, student, false, 'register'],
    ['a student who may not', SceneTypeBigClass, student, false, 'student_list'],
    ['a student who may not', SceneType1v1, student, false, ''],
    ['anybody', 99, teacher, true, ''],
  ])('of %s in a room of type %i', (_who, roomType, userRole, hasPermission, expected) => {
    const all = ALL.map((value) => ({ value, label: value }));
    const tools = toolsFor({ roomType, userRole, hasPermission }, all, false);
    expect(tools.map(({ value }) => value).join(' ')).toBe(expected);
  });
});
