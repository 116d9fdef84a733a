/**
 * Every class of the model: its format and its members, in an order that all members of a room share.
 * A name alone is a synced value; ":readonly" marks a computed view, ":accessible" the getter or the
 * setter of a pair; "(…)" a method with the format of each parameter, 0 for any plain value. A leading
 * "-" hides a member from callers outside the model.
 */
export const TABLE: Readonly<Record<number, readonly [objectFormatId: number, members: string]>> = {
  // InvisiblePluginManager
  0: [
    1,
    `
    -plugins getKinds() hasKind(0) put(0,4) remove(0) getAttributes(0) updateAttributes(0,5)
  `,
  ],
  // PluginComponent
  1: [
    6,
    `
    hitTestingBoxMargin kind originX originY width height selectable locked attributes -manager
    isPressed:readonly
  `,
  ],
  // PluginManager
  2: [
    40,
    `
    context -pressedMembers isPressed:accessible isPressed:accessible insert(0,39) get(0) list()
    remove(0) update(0,39) -updatePlugin(41,39)
  `,
  ],
  // AbstractApplianceManager
  3: [
    42,
    `
    scenes -pluginManager -invisiblePluginManager -membersManager -adminObserverMemberState
    -_globalState deviceType:readonly scene:readonly executorHub:readonly enableExecute:readonly
    -createConstructors() -createMemberState(33) -createAppliances() -onMemberEnterRoom(0,0)
    -onMemberLeaveRoom() -onOthersEvent(0,0,0) changeScene(59) putScenes(73,74,0) removeScenes(77)
    moveScene(66,67) insertImage(65) lockImage(0,0) lockImages(0) completeImageUpload(0,0)
    setImageLock(0,0) -getImageWith(0) setGlobalState(0) setMemberState(0)
    setMemberStateWithCommitter(0) setViewState(0) updateTextareaFormat(0,83) updateTextareaScale(0)
    updateTextareaFontSize(0) updateTextarea(85,0) hasEditingTextarea() releaseAllTextarea()
    getScene(64) getCurrentScenePath() getAllScenePaths() getSceneNames(63) getSceneGroupNames(62)
    getInformationWithMemberId(0) getAppliance(0,0) getMemberState(0) getViewState(0)
    getMemberIdWithUserId(0) getBroadcasterId() getGlobalState() getMemberDisplayers()
    setEnableExecute(0) execute(61) onMouseDown(69) onMouseMove(69) onMouseUp(69) onMouseLeave(69)
    onKeyDown(68) onKeyUp(68) delete() duplicate(0,0) copy() paste(0,0,0) createBezierCurve(60)
    updateBezierCurveTail(79,0) splitBezierCurveTail(78,0) addBezierCurveExtraSteups()
    completePencilPainting(0,0) cancelPencilPainting(0,0) cleanCurrentScene(0) getPlugin(0)
    listPlugins() getInvisiblePluginKinds() hasInvisibilePluginKind(0) insertPlugin(0,39)
    removePlugin(0) updatePlugin(0,39) putInvisiblePlugin(0,72) removeInvisiblePlugin(0)
    getAttributesWithInvisiblePlugin(0) updateAttributesInvisiblePlugin(0,82)
    moveSelectedComponentsToTop() moveSelectedComponentsToBottom() -getPluginManager()
    -getInvisiblePluginManager() -takeCommit()
  `,
  ],
  // ExecutorHub
  4: [
    89,
    `
    -context -commiter -_enable enable:accessible enable:accessible commit(0,26,26) takeCommit()
    execute(90) -executeOne(0,26) -findComponent(0,9)
  `,
  ],
  // ApplianceComponent
  5: [
    12,
    `
    hitTestingBoxMargin originX originY width height key:readonly identifier:readonly
    -rectHitTestContent(0,0,0,0,0,0) rectHitTest(0,0,0,0) -rectangleTester(0)
  `,
  ],
  // ComponentContainer
  6: [
    91,
    `
    components componentsLength:readonly componentAt(0) addComponent(12) addComponentAt(12,0)
    indexOfComponent(12) removeComponent(12) forEachComponents(0) componentsWithFilter(0)
    findComponentFromBottom(0) findComponentFromTop(0) removeComponentAt(0) moveComponentsToIndex(92,0)
  `,
  ],
  // MemberRecord
  7: [
    93,
    `
    isRtcConnected -_memberId -_deviceType -_information -executorHub -appliances -cursorX -cursorY
    -memberState -viewState -isPressed -isCursorInScene information:readonly memberId:readonly
    deviceType:readonly displayer:readonly currentAppliance:readonly -isCursorOutOfBounds()
    getAppliance(0) setViewMode(0) notifyAllThatSceneChanged(94) getMemberState() getExecutorHub()
    getViewState() setCursor(0,0,0,0) changeToFollower(87) setMemberState(0) setViewState(0)
    dispatchVennorEvent(0,0) destroy()
  `,
  ],
  // MembersManager
  8: [
    102,
    `
    -scenes -initiativeColors -membersMap -directorId -broadcasterId isMemberExits(0) getBroadcasterId()
    findMemberIdWithUserId(0) getInformationWithMemberId(0) getMemberDisplayers() memberEnter(103)
    -enterMemberViewState() memberLeave(0) -updateDirector() getDeviceType(0) getMemberState(0)
    getExecutorHub(0) getMemberIdWithUserId(0) getViewState(0) -getDefaultViewState()
    setMemberState(0,0) setViewState(0,0) setCursor(0,0,0,0,0) setRtcState(0,0)
    dispatchVennorEvent(0,0,0) notifyAllThatSceneChanged(104) getAppliance(0,0) currentAppliance(0)
    -cancelBroadcaster() -becomeNewBroadcast(0) -broadcastViewToAllRoom() initiativeColor()
    -anyMemberHasColor(33) -isColorEquals(33,33) -compareDirector(0,0)
  `,
  ],
  // ConvexPolygonTester
  9: [
    111,
    `
    -points pushPoint(60) pointHitTest(0,0) rectHitTest(0,0,0,0) -findCrossPoint(60,60,60,60)
    -isCrossPointBetweenSegment(60,60,60)
  `,
  ],
  // EllipseTester
  10: [
    113,
    `
    pointHitTest(0,0) rectHitTest(0,0,0,0) -checkCrossVertical(0,0,0) -checkCrossHorizontal(0,0,0)
    -checkCrossGeometrical(0,0,0)
  `,
  ],
  // PolylineTester
  11: [
    114,
    `
    -points pushPoint(60) hitTest(0,0,0) -hitAnySegments(0,0,0) -hitAnyNodeCircles(0,0,0)
  `,
  ],
  // RectangleTesting
  12: [
    116,
    `
    testPoint(0,0,0,0,0,0) iterate(0,0,0,0,0) allPoints(0,0,0,0) testRect(0,0,0,0,0,0,0,0)
    -testSegment(0,0,0,0)
  `,
  ],
  // VectorTester
  13: [
    117,
    `
    -beginVector -endVector hitTest(0,0) -radiusIncrement(0,0)
  `,
  ],
  // Clicker
  14: [
    163,
    `
    fixedCursorInScenePoint:readonly
  `,
  ],
  // EditorRectangleSpace
  15: [
    167,
    `
    belongsToUserId isShiftPress draggingContext context -rectangle -rectangleWithHitMargin
    -operatePoint -_isLocked -isOnlyHasUniformScaleShape -includeComponentNodes isLocked:readonly
    hitTestingBoxMargin:readonly originX:readonly originY:readonly width:readonly height:readonly
    isUniformScale:readonly includeComponents:readonly tryToStartEdit(0,0,70) hitTest(0,0,176)
    -findOperationPointWithTargetId(0) dragToPoint(0,0) -findDraggingTargetPoint(0,0)
    -updateRectangleWithDraggingTargetPoint(80) -refreshIncludesComponentsPositionAndSize()
    completeEdit() commitUpdateRectangle(173) refreshRectangleByIncludesComponents()
    refreshWithIncludesComponents(178) -findLockedComponent(174) -refreshRectangleWithHitMargin()
    -findRectangleIncludePoints(0) -isEnableProportionalScaling(177)
  `,
  ],
  // EllipseAppliance
  16: [
    181,
    `
    -context -paintingEllipseShape -beginPoint -isShiftPress -latestDragX -latestDragY
    fixedCursorInScenePoint:readonly onKeyUp(68) onKeyDown(68) onSceneChanged()
    -onDraggingStateChanged(69) -onDrag(69) -refreshPaintingEllipseShape() onDestroy()
  `,
  ],
  // EllipseShape
  17: [
    182,
    `
    originX originY width height state -isPainting selectable:readonly hitTestingBoxMargin:readonly
    locked:readonly completePainting() -rectHitTestContent(0,0,0,0,0,0) -outerEllipseTester(0)
    -innerEllipseTester(0)
  `,
  ],
  // Eraser
  18: [
    183,
    `
    -context fixedCursorInScenePoint:readonly -onHover(69) -onClick(69) -onDrag(69)
    -removeHitComponents(69)
  `,
  ],
  // HandAppliance
  19: [
    184,
    `
    context fixedCursorInScenePoint:readonly
  `,
  ],
  // ImageShape
  20: [
    185,
    `
    uuid originX originY width height imageSrc locked uniformScale -imageSize
    hitTestingBoxMargin:readonly selectable:readonly setImageSrc(0) adjustToKeepUniformScale()
  `,
  ],
  // LaserPointer
  21: [
    186,
    `
    context fixedCursorInScenePoint:readonly
  `,
  ],
  // CurveShape
  22: [
    187,
    `
    state originX originY -isPainting -_width -_height -initializedWidth -initializedHeight -points
    -sparsePoints width:accessible height:accessible width:accessible height:accessible
    selectable:readonly hitTestingBoxMargin:readonly locked:readonly pushPoint(0,0,0,0)
    completePainting() displayPoints() enableBezier()
  `,
  ],
  // PencilAppliance
  23: [
    188,
    `
    -context -paintingCurveShape -paintingBezierCurveShape fixedCursorInScenePoint:readonly
    onSceneChanged() -onClick(69) -pushPointToCurveShape(191,0,0) -onDraggingStateChanged()
    -commitCreateLegacyShape(189) -commitCreateShape(190) -onDrag(69) onDestroy() createBezierCurve(80)
    updateBezierCurveTail(79,0) splitBezierCurveTail(192,0) addBezierCurveExtraSteups()
    completePainting() cancelPainting() createPencilOptions()
  `,
  ],
  // RectangleAppliance
  24: [
    193,
    `
    -context -paintingRectangleShape -beginPoint -isShiftPress -latestDragX -latestDragY
    fixedCursorInScenePoint:readonly onKeyUp(68) onKeyDown(68) onSceneChanged()
    -onDraggingStateChanged(69) -onDrag(69) -refreshPaintingRectangleShape() onDestroy()
  `,
  ],
  // RectangleShape
  25: [
    194,
    `
    originX originY width height state -isPainting selectable:readonly hitTestingBoxMargin:readonly
    locked:readonly completePainting() -rectHitTestContent(0,0,0,0,0,0) -innerRectangleTester(0)
  `,
  ],
  // SelectedGroupRectangleSpace
  26: [
    195,
    `
    originX originY width height context -beginPoint belongsToUserId hitTestingBoxMargin:readonly
    updateEndPoint(0,0) refreshWithPoints(0)
  `,
  ],
  // Selector
  27: [
    196,
    `
    context fixedCursorInScenePoint -beginPressPoint -draggingTarget -draggedComponentOriginPoints
    -selectedGroup -isShiftPress -latestOperateX -latestOperateY onKeyUp(68) onKeyDown(68)
    onMemberStateChanged(55,55) onSceneChanged(199) delete() copy() duplicate(0,0) onDestroy()
    -cleanAllSelectingInformation() -makeSureItsDraggingEvent(69) -onDraggingStateChanged(69)
    -commitUpdateRectangle() -startDragWithSelectedMode() -startDragWithHighlightMode(201) -onDrag(69)
    -refreshMyEditorRectangleSpaceDragToPoint() -dragComponents(0,0,197) -onHover(69) -onClick(69)
    -setComponentHighlight(200) -cleanSelectedComponents() -findMyEditorRectangleSpace()
    refreshMyEditorRectangleSpace() refreshAllUsersEditorRectangleSpace() moveSelectedComponentsToTop()
    moveSelectedComponentsToBottom() -allSelectedComponents()
  `,
  ],
  // Shape
  28: [
    202,
    `
    originX originY width height strokeColor strokeWidth shapeType -isPainting selectable:readonly
    hitTestingBoxMargin:readonly locked:readonly completePainting()
  `,
  ],
  // ShapeAppliance
  29: [
    203,
    `
    -context -paintingShape -beginPoint -isShiftPress -latestDragX -latestDragY
    fixedCursorInScenePoint:readonly onKeyUp(68) onKeyDown(68) onSceneChanged()
    -onDraggingStateChanged(69) -onDrag(69) -refreshPaintingShape() onDestroy()
  `,
  ],
  // TextAppliance
  30: [
    207,
    `
    -context fixedCursorInScenePoint:readonly onMemberStateChanged(55,55) onClick(69) onDestroy()
  `,
  ],
  // TextareaShape
  31: [
    209,
    `
    originX originY width height textSize textareaBox -stateBeforeEdited -_editedBy -_isWaitingFirstText
    -_format editedBy:readonly isWaitingFirstText:readonly isTextEmpty:readonly selectable:readonly
    locked:readonly format:readonly hitTestingBoxMargin:readonly currentScale:readonly editByUserId(0)
    undoPreviousEdit() updateScale(0) updateFormat(0,84) completeEdit() setTextareaBox(85)
    recoverTextareaBox(85) recoverFormat(211) adjustToKeepUniformScale() -copyTextareaBox(85)
  `,
  ],
  // ArrowAppliance
  32: [212, ``],
  // StraightAppliance
  33: [213, ``],
  // VectorAppliance
  34: [
    214,
    `
    -context -kind -paitingVectorShape -beginPoint fixedCursorInScenePoint:readonly onSceneChanged()
    -onDraggingStateChanged(69) -onDrag(69) onDestroy()
  `,
  ],
  // VectorShape
  35: [
    215,
    `
    originX originY width height kind state -isPainting -anchorPoint -_direction selectable:readonly
    hitTestingBoxMargin:readonly direction:readonly locked:readonly setEndPoint(80) completePainting()
    -rectHitTestContent(0,0,0,0,0,0) -getBeginPoint() -getEndPoint()
  `,
  ],
  // Editable
  36: [
    216,
    `
    locked selectable originX originY width height context selectedBy -_protoKey -highlightAuthorIds
    protoKey:accessible protoKey:accessible isHighlightBy(0) setHighlightBy(0,0) snapshot()
    recover(218,0) -keepUniformScale(118) -authorsPropertySetValue(217,0,0)
  `,
  ],
  // BezierCurveShape
  37: [
    221,
    `
    state -headPoint -curves -currentBoundary -fixedBoundary -extraSteups -initializedSize -_originX
    -_originY -_width -_height originX:accessible originY:accessible width:accessible height:accessible
    originX:accessible originY:accessible width:accessible height:accessible selectable:readonly
    hitTestingBoxMargin:readonly locked:readonly isLikePoint() addExtraSteups() updateTail(79,0)
    splitTail(223,0) completePainting() -refreshTailCurve(79) -receiveCurve(222,79)
    -receivePoint(222,80) displayer() -translatePoint(80,0,0) -scalePoint(80,0,0)
  `,
  ],
  // StrokeThinner
  38: [
    225,
    `
    widthThreshold humpThreshold -points -plough -_pushedCount is2DGraphic:readonly pushedCount:readonly
    displayPoints() complete() pushPoint(0,0) -createPlough(0,0) -appendToPlough(0,0)
    -fillPloughPoints(226)
  `,
  ],
  // CopyBuffer
  39: [
    227,
    `
    components snapshot() recover(231,0) injectToScene(230,0,0)
  `,
  ],
  // Gesture
  40: [
    235,
    `
    pressedPoint dragEventsBuffer fixedCursorInScenePoint isDragging:readonly
    -needBufferDragEvent:readonly isPressDown:readonly onKeyUp(68) onKeyDown(68) onDestroy()
    onMouseLeave(69) -onDraggingStateChanged(69) -onDrag(69) -onHover(69) -onClick(69)
    -makeSureItsDraggingEvent(69) onMemberStateChanged(55,55) onVennorEvent(0,0) onSceneChanged(236)
    -onPressedAndDrag(69) onMouseDown(69) onMouseMove(69) onMouseUp(69)
    -checkShouldChangeGestureToDrag(69) -shouldChangeGestureToDrag(0,0) -invokeCallback(0,69)
  `,
  ],
  // ApplianceManager
  41: [
    244,
    `
    -createConstructors() -createMemberState(33)
  `,
  ],
  // SceneManager
  42: [
    246,
    `
    -rootSceneGroup -_currentPath -currentSceneCache currentPath:accessible currentPath:accessible
    currentScene:readonly getScene(260) listScenes(266) listSceneGroups(265) listAllScenes()
    -collectScenes(250,251,252) putScene(270,9,0) removePath(271) moveScene(268,269,0)
    -cleanIfSceneGroupEmpty(249) -isSceneGroupEmpty(264) findSceneOrGroup(259) -findSceneGroup(258)
    -makeSceneGroup(267) -insertScene(261,9,0) -createRootSceneGroup() -findNextScenePathInTree(257)
    -findNextPathStackInTree(255,256) -findNextName(254,0) -createSceneGroup(0) isPathEquals(262,263)
    -checkPathIncludesPrefix(247,248)
  `,
  ],
  // BackgroundImage
  43: [
    272,
    `
    -_src width height previewURL hitTestingBoxMargin:readonly originX:readonly originY:readonly
    src:readonly
  `,
  ],
  // SceneNode
  44: [
    9,
    `
    ppt name componentsCount:readonly editableWithHitIdentifies(275) editablesWithHitIdentifies(276)
    shellRectangle() cleanComponents(273) cleanPPT(274) recoverPPT(108) -cleanBackgroundImage()
  `,
  ],
};
