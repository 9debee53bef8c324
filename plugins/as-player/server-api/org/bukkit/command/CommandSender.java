package org.bukkit.command;

import org.bukkit.Server;

public interface CommandSender {
  String getName();

  Server getServer();

  void sendMessage(String message);
}
