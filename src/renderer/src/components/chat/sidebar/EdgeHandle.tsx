interface EdgeHandleProps {
  label: string;
  onClick: () => void;
}

/** Handle at the edge of the sidebar, visible on hover; a click collapses or expands the sidebar. */
export const EdgeHandle = ({ label, onClick }: EdgeHandleProps) => (
  <button
    type="button"
    tabIndex={-1} // duplicates the button at the top
    className="list-edge"
    aria-label={label}
    data-tip={label}
    data-tip-side="right"
    onClick={onClick}
  />
);
