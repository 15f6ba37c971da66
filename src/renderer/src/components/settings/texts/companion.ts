/**
 * Supplies the labels and hints for the companion's settings, with the English object setting the
 * keys that the Chinese one must match.
 */
const en = {
  companionTitle: 'Companion Sprite',
  companionDesc: 'Configure the pet companion that keeps you company.',
  wakePet: 'Wake Pet',
  tuckPet: 'Tuck Away',
  enablePet: 'Show companion',
  enableCompanion: 'Enable smart companion (speaks with the model chosen below)',
  noModelsForCompanion: 'No models configured. Add models in the Models tab first.',
  needsSecondModel: 'The companion needs a second model beside the one that you chat with.',
  companionModel: 'Companion Model',
  companionModelPlaceholder: 'Select a model...',
  companionSaved: 'Companion settings saved.',
};

/**
 * A new text goes into en first, and the compiler then asks for it here. It checks the keys and
 * not the wording, so a changed hint must be changed in both places.
 */
const zh: typeof en = {
  companionTitle: '伴侣精灵',
  companionDesc: '配置陪伴你的小精灵。',
  wakePet: '唤醒宠物',
  tuckPet: '收起宠物',
  enablePet: '显示伴侣精灵',
  enableCompanion: '启用智能伴侣（使用下方选择的模型）',
  noModelsForCompanion: '尚未配置模型。请先在"模型"标签页添加。',
  needsSecondModel: '除了用于对话的模型，伴侣还需要另一个模型。',
  companionModel: '伴侣模型',
  companionModelPlaceholder: '选择模型...',
  companionSaved: '伴侣设置已保存。',
};

/**
 * Language comes first and key second, as in COMPANION_TEXT.zh.wakePet.
 */
export const COMPANION_TEXT = { en, zh };
