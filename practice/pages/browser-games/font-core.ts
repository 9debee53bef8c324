/** The member site's fonts. */
Object.assign(window, {
  FontCore: {
    fonts: [
      { v: 'sans-serif', label: 'ゴシック' },
      { v: 'serif', label: '明朝' },
      { v: 'monospace', label: '等幅' },
    ],
  },
});
