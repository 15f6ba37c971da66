export interface SectionMeta {
  id: string;
  title: string;
  /** "fixed" comes from stored data, "auto" from settings and the environment. */
  editMode: 'editable' | 'fixed' | 'auto';
  cacheable: boolean;
}
